#pragma once

#include <vector>

namespace vx {

/// A row of numbers of a fixed length, all 0 at first. The caller keeps the places inside it.
class CVector
{
public:
    CVector() = default;
    explicit CVector(int size) : values(size) {}

    int Size() const { return int(values.size()); }
    double GetAt(int i) const { return values[i]; }
    void SetAt(int i, double value) { values[i] = value; }

private:
    std::vector<double> values;
};

} // namespace vx
