// Newton's method: with so few features the whole matrix of second derivatives is cheap, and only the examples inside
// the margin go into it.

#include "LinearSvm.h"

#include <cmath>

namespace vx::training {

namespace {

constexpr int MostSteps = 60;
constexpr double LeastGain = 1e-5;    // of a step, as a share of what is to be made least
// 14000 examples are thinned to 2000 for a first search; 70000 give 10000, which is still too many
// and is thinned once more.
constexpr size_t ManyExamples = 8000; // a search among more begins at the answer for a part of them
constexpr size_t Thinning = 7;

using Matrix = std::vector<Weights>; // symmetric; only the lower half is kept

double Dot(const Weights& a, const Weights& b)
{
    double sum = 0;
    for (int i = 0; i < RowLength; ++i)
        sum += a[i] * b[i];
    return sum;
}

/// Cholesky's method.
Weights Solve(Matrix m, Weights x)
{
    // The root needs a positive rest. The matrix provides it, being the identity plus positive
    // multiples of squares of rows.
    for (int i = 0; i < RowLength; ++i) {
        for (int j = 0; j <= i; ++j) {
            double rest = m[i][j];
            for (int k = 0; k < j; ++k)
                rest -= m[i][k] * m[j][k];
            m[i][j] = j < i ? rest / m[j][j] : std::sqrt(rest);
        }
        for (int k = 0; k < i; ++k)
            x[i] -= m[i][k] * x[k];
        x[i] /= m[i][i];
    }
    // The second pass needs the transposed factor. Row i of the lower half is its column i, so
    // each result is taken out of the earlier entries at once.
    for (int i = RowLength - 1; i >= 0; --i) {
        x[i] /= m[i][i];
        for (int k = 0; k < i; ++k)
            x[k] -= m[i][k] * x[i];
    }
    return x;
}

// Makes least half the squared length of the weights plus, for each example, cost * weight * lack
// squared, where lack is how far its margin falls short of 1.
class Search
{
public:
    // The identity is the second derivative of the weights' own term. No example is counted yet,
    // so the first call of Descent adds all that lie inside the margin.
    Search(const Examples& examples, double cost, const Weights& start)
        : examples(examples), cost(cost), weights(start), margins(SignedScores(start)), counted(examples.size())
    {
        for (int i = 0; i < RowLength; ++i)
            curvature[i][i] = 1;
    }

    Weights Run()
    {
        for (int step = 0; step < MostSteps; ++step) {
            // Descent must run first, as it also updates the curvature that Solve uses; the order
            // within this declaration ensures it.
            const Weights descent = Descent(), direction = Solve(curvature, descent);
            // The product estimates what a full step would gain; it is compared with the objective
            // that Descent has just worked out.
            if (Dot(descent, direction) < LeastGain * objective)
                break;
            const std::vector<double> changes = SignedScores(direction);
            const double length = BestStepLength(direction, changes);
            for (int i = 0; i < RowLength; ++i)
                weights[i] += length * direction[i];
            // Scores are linear in the weights, so the margins can be carried along without
            // scoring every example again.
            for (size_t n = 0; n < examples.size(); ++n)
                margins[n] += length * changes[n];
        }
        return weights;
    }

private:
    std::vector<double> SignedScores(const Weights& by) const
    {
        std::vector<double> scores;
        scores.reserve(examples.size());
        for (const Example& example : examples)
            scores.push_back(example.side * Score(by, *example.row));
        return scores;
    }

    /// Also brings the objective and its curvature up to date.
    Weights Descent()
    {
        Weights descent;
        for (int i = 0; i < RowLength; ++i)
            descent[i] = -weights[i];
        objective = Dot(weights, weights) / 2;
        for (size_t n = 0; n < examples.size(); ++n) {
            const Example& example = examples[n];
            // With cost 1, weight 1 and margin 0.4, the lack is 0.6 and the stiffness 2, which
            // adds 2 * 0.36 / 2 = 0.36 to the objective.
            const double lack = 1 - margins[n], stiffness = 2 * cost * example.weight;
            // Only examples that crossed the margin since the last step change the matrix. After
            // the first steps these are few, which saves most of the work.
            if (counted[n] != (lack > 0)) {
                counted[n] = lack > 0;
                AddCurvature(*example.row, lack > 0 ? stiffness : -stiffness);
            }
            if (lack <= 0)
                continue;
            objective += stiffness * lack * lack / 2;
            for (int i = 0; i < RowLength; ++i)
                descent[i] += stiffness * lack * example.side * (*example.row)[i];
        }
        return descent;
    }

    void AddCurvature(const Row& row, double stiffness)
    {
        for (int i = 0; i < RowLength; ++i)
            if (const double factor = stiffness * row[i]; factor != 0)
                for (int j = 0; j <= i; ++j)
                    curvature[i][j] += factor * row[j];
    }

    // Newton's method again, along one line: slope and bend are the first and second derivatives
    // by the length. It begins with the full step and ends when a correction is below one percent,
    // or after 8 rounds.
    double BestStepLength(const Weights& direction, const std::vector<double>& changes) const
    {
        double length = 1;
        for (int round = 0; round < 8; ++round) {
            double bend = Dot(direction, direction), slope = Dot(weights, direction) + length * bend;
            for (size_t n = 0; n < examples.size(); ++n)
                if (const double lack = 1 - margins[n] - length * changes[n]; lack > 0) {
                    slope -= 2 * cost * examples[n].weight * lack * changes[n];
                    bend += 2 * cost * examples[n].weight * changes[n] * changes[n];
                }
            length -= slope / bend;
            if (std::abs(slope / bend) < 0.01 * length)
                break;
        }
        return length;
    }

    const Examples& examples;
    const double cost;
    Weights weights;
    std::vector<double> margins; // each example's score times its side
    std::vector<bool> counted;   // in the curvature
    Matrix curvature = Matrix(RowLength);
    double objective = 0;
};

} // namespace

double Score(const Weights& weights, const Row& row)
{
    constexpr int Lanes = 8; // sums that the processor makes side by side, in the same order everywhere
    double sums[Lanes] = {};
    // RowLength has to be a multiple of Lanes, or the last round would read past the end of both
    // rows.
    for (int i = 0; i < RowLength; i += Lanes)
        for (int lane = 0; lane < Lanes; ++lane)
            sums[lane] += weights[i + lane] * row[i + lane];
    double sum = 0;
    for (double part : sums)
        sum += part;
    return sum;
}

Weights TrainSvm(const Examples& examples, double cost, const Weights& start)
{
    // A given start is already near the answer, so the detour over a part of the examples is left
    // out.
    if (start != Weights{} || examples.size() < ManyExamples)
        return Search(examples, cost, start).Run();
    Examples some;
    for (size_t n = 0; n < examples.size(); n += Thinning)
        some.push_back(examples[n]);
    // The part has a seventh of the examples, so each costs seven times as much. That keeps their
    // total in the same proportion to the weights' own term.
    return Search(examples, cost, TrainSvm(some, cost * Thinning)).Run();
}

} // namespace vx::training
