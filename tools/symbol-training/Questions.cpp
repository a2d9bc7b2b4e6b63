/*
 * Turns a painted scene, in which the place and kind of every thing are known, into training
 * questions: a window on the page and the code that a network should answer for it. An Asker is
 * made for one scene and one subject. It either invents windows around symbols and around places
 * that are none, or labels windows that a detector supplies. Everything it asks goes through Add,
 * which drops windows that do not fit on the page, and the list is moved out at the end. Scene
 * boxes are in pixels; most limits are in staff spaces and are multiplied by the scene's space.
 */
#include "Questions.h"

#include "Recognition/marks/SingleDigitList.h"
#include "Recognition/neural/SymbolCodes.h"

#include <cmath>

namespace vx::training {

using trevakin::NetId;
namespace SymbolCode = trevakin::SymbolCode;

namespace {

XYWHRect SquareAt(Point centre, double side)
{
    // The size is rounded by itself and not taken from two rounded edges, so it does not change
    // with the place of the centre.
    const int size = int(side + 0.5);
    return {int(std::lround(centre.x - side / 2)), int(std::lround(centre.y - side / 2)), size, size};
}

XYWHRect Around(const Box& box)
{
    // A pixel that the box covers by 0.3 or less at an edge is left out. A box from 4.8 to 9.2
    // becomes pixels 5 to 8, while one from 4.6 to 9.4 takes in 4 to 9. A very thin box can end up
    // with no width at all.
    const int left = int(std::floor(box.left + 0.3)), top = int(std::floor(box.top + 0.3));
    return {left, top, int(std::ceil(box.right - 0.3)) - left, int(std::ceil(box.bottom - 0.3)) - top};
}

/// A place where a network has to answer one of its own codes; -1 where both answers would do.
struct Anchor
{
    Point place;
    int code;
};

/// For the networks that look at a square around a point. All lengths in staff spaces.
struct SquareNet
{
    NetId id;
    double side;             // 0 is the height of the staff
    double jitterX, jitterY; // how far the finders miss the middle
    double clearX, clearY;   // so far off an anchor the answer is no
    double others;           // questions with the answer no for each anchor, at least
};

// In every row the clear distances are larger than the jitter, even after Label has stretched it.
// Places in between are neither a sure yes nor a sure no and get no question. The two StemNotes
// rows are not used by Ask, which has its own method for them, but by Label and AskSuspects.
constexpr SquareNet SquareNets[] = {
    {NetId::NoteheadsNet, 3, 0.25, 0.25, 0.8, 0.7, 1.2},
    {NetId::SolidNoteheadsNet, 3, 0.25, 0.22, 0.7, 0.46, 1.2},
    {NetId::StemNotesLinesNet, 3, 0.25, 0.15, 0.8, 0.4, 1},
    {NetId::StemNotesSpacesNet, 3, 0.25, 0.15, 0.8, 0.4, 1},
    {NetId::AccidentalsNet, 3.6, 0.22, 0.17, 0.45, 0.36, 3},
    {NetId::DynamicsNet, 3, 0.22, 0.22, 0.5, 0.6, 2},
    {NetId::WholeNotesNet, 3, 0.25, 0.25, 0.9, 0.7, 1.5},
    {NetId::WholeNotesOnLineNet, 3, 0.25, 0.15, 0.9, 0.4, 1.5},
    {NetId::WholeNotesOnSpaceNet, 3, 0.25, 0.15, 0.9, 0.4, 1.5},
    {NetId::FlagNet, 0, 0.12, 0.7, 0.6, 2.2, 1.2},
    {NetId::DotNet, 0, 0.12, 0.12, 0.4, 0.4, 1.3},
    {NetId::RestsNet, 0, 0.2, 0.18, 0.9, 1.6, 1.3},
    {NetId::SemicircleTimeSignNet, 0, 0.25, 0.1, 1.2, 1.5, 1.3},
    {NetId::SimileMarkNet, 0, 0.25, 0.15, 1.2, 1, 1.3},
    {NetId::ShortTieNet, 0, 0.2, 0.2, 1.2, 0.8, 1.3},
};

// Null for a network without a row. Label and AskSuspects count on a row being there.
const SquareNet* FindSquareNet(NetId id)
{
    const auto row =
        std::find_if(std::begin(SquareNets), std::end(SquareNets), [=](const SquareNet& net) { return net.id == id; });
    return row != std::end(SquareNets) ? row : nullptr;
}

// Keeps references to the scene and the random source, so both must outlive it. One instance is
// good for one list, as the questions are moved out.
class Asker
{
public:
    Asker(const Scene& scene, Subject net, Random& random) : scene(scene), net(net), random(random), s(scene.Space()) {}

    std::vector<Question> Ask()
    {
        if (net == GraceNotes)
            AskGraceStems();
        if (net == JumpSigns)
            AskJumpSigns();
        switch (net) {
        case NetId::StemMiddlesNet:
            AskStrokes();
            break;
        case NetId::StemNotesLinesNet:
        case NetId::StemNotesSpacesNet:
            AskBesideStems();
            break;
        case NetId::SingleDigitsNet:
            AskBoxes(1.5);
            break;
        case NetId::TrillNet:
            AskBoxes(2);
            break;
        case NetId::PedalsNet:
            AskBoxes(1.25);
            break;
        case NetId::TimeSignNumbersNet:
            AskTimeNumbers();
            break;
        case NetId::MusicalSymbolsNet:
            AskGlyphs();
            break;
        default: // the questions of the others are about text
            // A subject with neither a case above nor a row in the table gets an empty list.
            if (const SquareNet* how = FindSquareNet(net))
                AskSquares(*how);
        }
        return std::move(questions);
    }

    // Judges windows as they come, without moving them. The first anchor near enough decides, in
    // the order of the scene, not the nearest. For NoteheadsNet near means less than 1.4 * 0.25 =
    // 0.35 spaces off in both directions.
    std::vector<Question> Label(const std::vector<XYWHRect>& windows)
    {
        constexpr double Slack = 1.4; // the detectors miss the middle by more than the painted questions do
        const SquareNet& how = *FindSquareNet(net);
        const std::vector<Anchor> anchors = FindAnchors();
        for (const XYWHRect& window : windows) {
            const Point place{window.x + window.width / 2.0, window.y + window.height / 2.0};
            const auto isThere = [&](const Anchor& anchor) {
                return IsNear(anchor, place, Slack * how.jitterX, Slack * how.jitterY);
            };
            if (const auto symbol = std::find_if(anchors.begin(), anchors.end(), isThere); symbol != anchors.end()) {
                // An anchor of -1 uses up the window without a question. It must not fall through
                // to the test below, which would be about the answer no.
                if (symbol->code > 0)
                    Add(window, symbol->code);
            }
            else if (IsClear(anchors, how, place)) {
                Add(window, SymbolCode::OtherSymbol);
            }
        }
        return std::move(questions);
    }

    std::vector<Question> AskSuspects()
    {
        // This counts tries. Places too close to an anchor or off the page are dropped and not
        // replaced, so the list may be shorter.
        constexpr int Count = 150;
        AskOthers(FindAnchors(), *FindSquareNet(net), Count);
        return std::move(questions);
    }

private:
    void Add(const XYWHRect& window, int code)
    {
        const trevakin::Image& page = scene.Page();
        // Windows must lie wholly on the page, as they are not clipped. A refused window is
        // dropped silently, so the callers' counts of symbols are counts of attempts.
        if (!window.IsEmpty() && window.x >= 0 && window.y >= 0 && window.x + window.width <= page.width &&
            window.y + window.height <= page.height)
            questions.push_back({window, code});
    }

    // Squares around a point

    std::vector<Anchor> FindAnchors() const
    {
        // The points at which the finders for this network should arrive, in page pixels. An
        // anchor of -1 is never asked about, yet it still keeps questions with the answer no away
        // from its place.
        std::vector<Anchor> anchors;
        for (const Thing& thing : scene.Things()) {
            const Point centre = thing.box.Centre();
            auto add = [&](int code) { anchors.push_back({centre, code}); };
            auto addPart = [&](int code, double part) {
                anchors.push_back({{centre.x, thing.box.top + part * thing.box.Height()}, code});
            };
            const bool stemmed = thing.stem >= 0;
            const bool whole = thing.what == What::Head && thing.code == SymbolCode::WholeNote;
            switch (net) {
            case NetId::NoteheadsNet:
            case NetId::SolidNoteheadsNet:
                // Heads without a stem and small heads are left open.
                if (thing.what == What::Head)
                    add(!stemmed || IsSmall(thing) ? -1 : thing.code);
                break;
            case NetId::StemNotesLinesNet:
            case NetId::StemNotesSpacesNet:
                // Heads on the other kind of row are also left open here, as the neighbouring rows
                // are only half a space away.
                if (thing.what == What::Head)
                    add(!stemmed || IsSmall(thing) || OnLine(thing.position) != (net == NetId::StemNotesLinesNet)
                            ? -1
                            : SymbolCode::Notehead);
                break;
            case NetId::WholeNotesNet:
                if (whole)
                    add(thing.code);
                break;
            case NetId::WholeNotesOnLineNet:
            case NetId::WholeNotesOnSpaceNet:
                if (whole && OnLine(thing.position) == (net == NetId::WholeNotesOnLineNet))
                    add(thing.code);
                break;
            case NetId::AccidentalsNet:
                if (thing.what != What::Accidental)
                    break;
                // The height comes from the row of the note and not from the box, whose middle is
                // off that row for a flat with its tall stem. A double flat counts as two flats,
                // each 0.24 of its width from the middle: at 40 pixels wide, 9.6 to the left and
                // to the right.
                if (const double y = scene.RowOf(thing.position, centre.x); thing.code != SymbolCode::DoubleFlat)
                    anchors.push_back({{centre.x, y}, thing.code});
                else
                    for (const double side : {-0.24, 0.24})
                        anchors.push_back({{centre.x + side * thing.box.Width(), y}, SymbolCode::Flat});
                break;
            case NetId::DynamicsNet: // the letters of words may look the same
                if (thing.what == What::Dynamic)
                    anchors.push_back({{centre.x, thing.row}, thing.code});
                else if (thing.what == What::Character &&
                         std::string("fmpsz").find(char(thing.code)) != std::string::npos)
                    add(-1);
                break;
            case NetId::FlagNet:
                if (thing.what == What::Flags)
                    anchors.push_back({{thing.box.left, centre.y}, thing.code});
                break;
            case NetId::DotNet:
                if (thing.what == What::AugmentationDot)
                    add(thing.code);
                else if (thing.what == What::StaccatoDot)
                    add(-1);
                break;
            case NetId::RestsNet:
                if (thing.what != What::Rest)
                    break;
                // These two rests are left open: neither asked about nor used as an example of
                // something else.
                if (thing.code == SymbolCode::SixtyFourthRest || thing.code == SymbolCode::HundredTwentyEighthRest) {
                    add(-1);
                    break;
                }
                add(thing.code);
                // One rest gives three anchors with codes of their own: the whole, its upper part
                // and its lower part. The parts are measured down the box, so 0.25 of a rest 60
                // pixels high is 15 below its top.
                if (thing.code == SymbolCode::QuarterRest)
                    addPart(SymbolCode::QuarterRestTop, 0.25), addPart(SymbolCode::QuarterRestBottom, 0.77);
                if (thing.code == SymbolCode::EighthRest)
                    addPart(SymbolCode::EighthRestTop, 0.2), addPart(SymbolCode::EighthRestBottom, 0.77);
                break;
            case NetId::SemicircleTimeSignNet:
                if (thing.code == SymbolCode::CommonTime || thing.code == SymbolCode::CutTime)
                    add(thing.code);
                break;
            case NetId::SimileMarkNet:
                if (thing.what == What::MeasureRepeat)
                    add(thing.code);
                break;
            case NetId::ShortTieNet:
                if (thing.what == What::Tie) // longer ones are found by other means
                    add(thing.box.Width() > scene.StaffHeight() ? -1 : thing.code);
                break;
            default:
                break;
            }
        }
        return anchors;
    }

    // Positions count half spaces downwards from the top line, so the five lines are 0, 2, 4, 6
    // and 8. Negative positions above the staff work too, since the remainder is compared with 0.
    static bool OnLine(int position) { return position % 2 == 0; }
    bool IsSmall(const Thing& head) const { return head.box.Height() < 0.85 * s; }

    void AskSquares(const SquareNet& how)
    {
        const std::vector<Anchor> anchors = FindAnchors();
        int symbols = 0;
        for (const Anchor& anchor : anchors)
            if (anchor.code > 0) {
                // The two directions are shifted separately, within the distance by which the
                // finders miss.
                const Point place{anchor.place.x + s * random.Between(-how.jitterX, how.jitterX),
                                  anchor.place.y + s * random.Between(-how.jitterY, how.jitterY)};
                Add(SquareAt(place, SideOf(how)), anchor.code);
                ++symbols;
            }
        // Ten accidentals give 3 * 10 + 6 = 36 tries for the answer no, ten heads of NoteheadsNet
        // 18. The 6 make sure that a page without any symbol is used as well.
        AskOthers(anchors, how, int(how.others * symbols) + 6);
    }

    void AskOthers(const std::vector<Anchor>& anchors, const SquareNet& how, int count)
    {
        for (; count > 0; --count)
            if (const Point place = Suspect(anchors, how); IsClear(anchors, how, place))
                Add(SquareAt(place, SideOf(how)), SymbolCode::OtherSymbol);
    }

    double SideOf(const SquareNet& how) const { return how.side == 0 ? scene.StaffHeight() : how.side * s; }

    bool IsNear(const Anchor& anchor, Point place, double spacesX, double spacesY) const
    {
        return std::abs(anchor.place.x - place.x) < spacesX * s && std::abs(anchor.place.y - place.y) < spacesY * s;
    }

    bool IsClear(const std::vector<Anchor>& anchors, const SquareNet& how, Point place) const
    {
        // An anchor is out of the way as soon as it is far enough in one direction. Anchors of -1
        // count here like the others.
        return std::none_of(anchors.begin(), anchors.end(),
                            [&](const Anchor& anchor) { return IsNear(anchor, place, how.clearX, how.clearY); });
    }

    /// A place that a finder could take for a symbol of this network.
    Point Suspect(const std::vector<Anchor>& anchors, const SquareNet& how)
    {
        Point place;
        const double kind = random.Between(0, 1);
        // With no anchors, this share goes to the next branch, which starts from any thing on the
        // page.
        if (kind < (net == NetId::AccidentalsNet ? 0.35 : 0.25) && !anchors.empty()) { // just beside a real one
            place = random.Pick(anchors).place;
            // One to 2.5 times the clear distance, in a single direction. For AccidentalsNet
            // sideways that is 0.45 to about 1.13 spaces, so these places lie just outside the
            // symbol.
            const double reach = random.Between(1, 2.5);
            if (random.Chance(0.5))
                place.x += (random.Chance(0.5) ? 1 : -1) * how.clearX * s * reach;
            else
                place.y += (random.Chance(0.5) ? 1 : -1) * how.clearY * s * reach;
        }
        else if (kind < 0.9) {
            const Thing& thing = AnyThing();
            place = thing.box.Centre();
            if (random.Chance(0.4))
                place = {random.Between(thing.box.left, thing.box.right),
                         random.Between(thing.box.top, thing.box.bottom)};
        }
        else {
            place = {random.Between(0, scene.Page().width), 0};
            // x must be set first, since the height of a row is asked for at an x. Positions -4 to
            // 12 reach two spaces above and below the staff.
            place.y = scene.RowOf(random.Between(-4, 12), place.x);
        }
        // Moves the suspect to where the finder would really look. Otherwise the network would see
        // places in training that it never meets, and few of those that it does.
        switch (net) { // some finders look only at certain rows
        case NetId::SemicircleTimeSignNet:
            place.y = scene.RowOf(4, place.x) + s * random.Between(-how.jitterY, how.jitterY);
            break;
        case NetId::AccidentalsNet:
            place.x += s * (random.Chance(0.6) ? random.Between(-0.2, 0.2) : random.Between(-0.7, 0.7));
            // Snaps to the nearest line or space after x has been shifted. With 20 pixels to a
            // space, a place 47 below the top line is at position 4.7 and goes to 5, which is 50
            // below.
            place.y = scene.RowOf(std::round((place.y - scene.RowOf(0, place.x)) / (s / 2)), place.x) +
                      s * random.Between(-0.12, 0.12);
            break;
        case NetId::SimileMarkNet:
            place.y = scene.RowOf(4, place.x) + s * random.Between(-0.5, 0.5);
            break;
        case NetId::WholeNotesOnLineNet:
        case NetId::WholeNotesOnSpaceNet: {
            const double position = (place.y - scene.RowOf(0, place.x)) / (s / 2);
            const double odd = net == NetId::WholeNotesOnSpaceNet ? 1 : 0;
            place.y = scene.RowOf(2 * std::round((position - odd) / 2) + odd, place.x) +
                      s * random.Between(-how.jitterY, how.jitterY);
            break;
        }
        default:
            break;
        }
        return place;
    }

    // Null when the scene has nothing of this kind with a box that is not empty.
    const Thing* AnyOf(What what)
    {
        std::vector<const Thing*> found;
        for (const Thing& thing : scene.Things())
            if (thing.what == what && !thing.box.IsEmpty())
                found.push_back(&thing);
        return found.empty() ? nullptr : random.Pick(found);
    }

    /// Every kind of thing comes equally often, however many there are of it.
    const Thing& AnyThing()
    {
        // Draws the kind first and then a thing of that kind. Kinds missing from the scene cost an
        // attempt; after 20 the first thing is taken, so the scene must hold at least one. The
        // result refers to an element of the scene's own list, and AskBoxes relies on that.
        for (int attempt = 0; attempt < 20; ++attempt)
            if (const Thing* found = AnyOf(What(random.Below(int(What::Count)))))
                return *found;
        return scene.Things().front();
    }

    // Thin upright strokes

    void AskStrokes()
    {
        int stems = 0;
        auto ask = [&](const Box& stroke, int code) {
            const Point middle = stroke.Centre();
            Add(SquareAt({middle.x + s * random.Between(-0.1, 0.1), middle.y + s * random.Between(-0.25, 0.25)}, 3 * s),
                code);
        };
        for (const Thing& thing : scene.Things())
            if (thing.what == What::Stem && thing.box.Height() >= 2.5 * s) {
                ask(thing.box, SymbolCode::StemMiddle);
                ++stems;
            }
        // Three tries for each stem and 20 more. Accidentals stand twice in the list and so make
        // up half of its draws; when the chosen kind is missing, any thing will do.
        for (int i = stems * 3 + 20; i > 0; --i) {
            const What likely[] = {What::Accidental, What::Accidental, What::TimeNumber, What::Clef};
            const Thing* thing = random.Chance(0.6) ? AnyOf(random.Pick(likely)) : nullptr;
            const Box stroke = LongestStroke(thing ? thing->box : AnyThing().box);
            // An empty stroke has a hugely negative height and fails the first test. Strokes that
            // touch a stem or barline are left out, even by stems too short to be asked about
            // above.
            if (stroke.Height() >= s && !Touches(What::Stem, stroke) && !Touches(What::Barline, stroke))
                ask(stroke, SymbolCode::OtherSymbol);
        }
    }

    /// The longest upright run of ink that passes through the box, one pixel wide.
    Box LongestRun(const Box& box) const
    {
        const trevakin::Image& page = scene.Page();
        Box best;
        // The box may reach over the edge of the page, hence the limits on both sides. A pixel
        // below 128 counts as ink.
        for (int x = std::max(0, int(box.left)); x < std::min<double>(page.width, box.right); ++x)
            for (int y = std::max(0, int(box.top)); y < std::min<double>(page.height, box.bottom); ++y)
                if (page.Row(y)[x] < 128) {
                    const Box run = RunThrough(x, y);
                    if (best.IsEmpty() || run.Height() > best.Height())
                        best = run;
                    // Continues below the run just measured, so that each run in a column is
                    // followed only once. A run may start above the box or end below it.
                    y = int(run.bottom);
                }
        return best;
    }

    Box RunThrough(int x, int y) const
    {
        const trevakin::Image& page = scene.Page();
        // The pixel given must be ink. The bottom is one past the last black row: ink in rows 10
        // to 14 gives 10 to 15, a height of 5.
        int top = y, bottom = y;
        while (top > 0 && page.Row(top - 1)[x] < 128)
            --top;
        while (bottom < page.height && page.Row(bottom)[x] < 128)
            ++bottom;
        return {double(x), double(top), x + 1.0, double(bottom)};
    }

    /// The longest run with the columns beside it; empty when they make no thin stroke.
    Box LongestStroke(const Box& box) const
    {
        Box stroke = LongestRun(box);
        if (stroke.IsEmpty())
            return stroke;
        const trevakin::Image& page = scene.Page();
        const int y = int(stroke.Centre().y);
        for (int side : {-1, 1})
            for (int x = int(stroke.left) + side; x >= 0 && x < page.width; x += side) {
                // A column belongs to the stroke when it is black at the middle height and its own
                // run is at least 0.6 as long. The growth stops at the first column that fails, so
                // ink farther off is not counted.
                if (page.Row(y)[x] >= 128 || RunThrough(x, y).Height() < 0.6 * stroke.Height())
                    break;
                stroke = stroke.Union({double(x), stroke.top, x + 1.0, stroke.bottom});
            }
        // With 20 pixels to a space, strokes up to 7 pixels wide pass; with small staves the limit
        // stays at 6, so 5 still pass.
        return stroke.Width() < std::max(6.0, 0.4 * s) ? stroke : Box{};
    }

    /// What the search for grace notes cuts out: a short upright run with half a head's width on both sides.
    void AskGraceStems()
    {
        auto ask = [&](const Box& run, int kind) {
            // Runs outside these heights are dropped for notes and for other things alike, so
            // height alone does not give the answer away.
            if (run.Height() < 1.5 * s || run.Height() > 3.1 * s)
                return;
            const double x = run.Centre().x + s * random.Between(-0.1, 0.1), half = 0.7 * s * random.Around(1, 0.12);
            Add(Around({x - half, run.top, x + half, run.bottom}), kind);
        };
        int notes = 0;
        for (const Thing& thing : scene.Things())
            if (thing.what == What::GraceNote) {
                // The run is measured in the ink and not taken from the stem's box, because the
                // ink may continue past the stem. A grace note must therefore have a valid stem
                // index.
                ask(LongestRun(scene.Things()[thing.stem].box), thing.code);
                ++notes;
            }
        for (int i = 2 * notes + 10; i > 0; --i) {
            // Other things give the answer 0, with twice as many tries as there are notes and 10
            // more. Runs that touch a grace note are passed over.
            const Box run = LongestRun(AnyThing().box);
            if (!run.IsEmpty() && !Touches(What::GraceNote, run))
                ask(run, 0);
        }
    }

    void AskJumpSigns()
    {
        for (const Thing& thing : scene.Things()) {
            const Box& box = thing.box;
            // Everything of a plausible size is asked about, so coda and segno are set against
            // whatever else on the page is as large.
            if (box.Width() < s || box.Height() < 1.5 * s || box.Width() > 5 * s || box.Height() > 8 * s)
                continue;
            const double off = std::max(0.5, 0.05 * s);
            // Each edge moves by itself, by half a pixel at least, so both the size and the place
            // of the window vary.
            Add(Around({box.left + random.Between(-off, off), box.top + random.Between(-off, off),
                        box.right + random.Between(-off, off), box.bottom + random.Between(-off, off)}),
                thing.what == What::Coda    ? 0
                : thing.what == What::Segno ? 1
                                            : 2);
        }
    }

    // Places beside a stem, one space wide

    void AskBesideStems()
    {
        const int odd = net == NetId::StemNotesSpacesNet ? 1 : 0;
        const std::vector<Thing>& things = scene.Things();
        for (const Thing& stem : things) {
            if (stem.what != What::Stem || stem.box.Height() < 2.5 * s)
                continue;
            const Point middle = stem.box.Centre();
            auto positionAt = [&](double y) { return int(std::lround((y - scene.RowOf(0, middle.x)) / (s / 2))); };
            // One position beyond each end, since a head at the end of a stem may have its middle
            // just outside the stem's box.
            const int first = positionAt(stem.box.top) - 1, last = positionAt(stem.box.bottom) + 1;
            std::vector<Question> heads, empty;
            for (int side : {-1, 1})
                for (int position = first; position <= last; ++position) {
                    // The absolute value matters above the staff, where -3 % 2 is -1 and would not
                    // equal odd.
                    if (std::abs(position) % 2 != odd)
                        continue;
                    const double x = middle.x + side * s * random.Between(0.45, 0.8);
                    const double y = scene.RowOf(position, x) + s * random.Between(-0.1, 0.1);
                    bool isHead = false, doubtful = false;
                    for (const Thing& thing : things)
                        if (thing.what == What::Head && std::abs(thing.box.Centre().x - x) < 1.1 * s &&
                            thing.position == position) {
                            // A full-sized head within 0.6 spaces is a yes. A small head, or one
                            // up to 1.1 spaces away, as on the other side of the stem, makes the
                            // place doubtful and it is not asked about. A yes from one head
                            // outweighs a doubt from another.
                            const bool here = std::abs(thing.box.Centre().x - x) < 0.6 * s && !IsSmall(thing);
                            (here ? isHead : doubtful) = true;
                        }
                    if (isHead)
                        heads.push_back({SquareAt({x, y}, 3 * s), SymbolCode::Notehead});
                    else if (!doubtful)
                        empty.push_back({SquareAt({x, y}, 3 * s), SymbolCode::OtherSymbol});
                }
            // These come on top of the random draws below, which may pick the same place again.
            for (const Thing& beam : things) // where a beam leaves the stem, it is as black as a head
                if (beam.what == What::Beam)
                    for (const Question& question : empty)
                        if (const XYWHRect& at = question.window;
                            random.Chance(0.3) && beam.box.Touches(Box{at.CentreX() - 1.0, at.CentreY() - 1.0,
                                                                       at.CentreX() + 1.0, at.CentreY() + 1.0}))
                            Add(at, question.code);
            for (const Question& question : heads)
                Add(question.window, question.code);
            // One more no than there are heads: a stem with two heads gives two questions with yes
            // and three with no. A stem without heads still gives one.
            for (std::size_t i = 0; i < heads.size() + 1 && !empty.empty(); ++i) {
                const Question& question = random.Pick(empty);
                Add(question.window, question.code);
            }
        }
    }

    // Boxes of a candidate with some room around

    int CodeForBox(const Thing& thing) const
    {
        switch (net) {
        case NetId::TrillNet:
            if (thing.what == What::Trill)
                return thing.code;
            break;
        case NetId::PedalsNet:
            if (thing.what == What::Pedal)
                return thing.code;
            break;
        case NetId::SingleDigitsNet:
            // Only the digits 0 to 5 have a code of their own here; 6 to 9 count as other symbols
            // and may be drawn as such.
            if (thing.what == What::Character && thing.code >= '0' && thing.code <= '5')
                return trevakin::CodeOfCharacter(char(thing.code));
            break;
        default:
            break;
        }
        return SymbolCode::OtherSymbol;
    }

    /// The finders miss each edge of a small glyph by up to a pixel, and of a large one by some more.
    XYWHRect Misplaced(XYWHRect box)
    {
        // For a box 20 pixels high the reach is 1.4, so each edge is off by at most 1 pixel; at 60
        // it is 2.6, which allows 3. Left and top errors are subtracted from the size, so that the
        // right and bottom edges get errors of their own.
        const double reach = 0.8 + 0.03 * box.height;
        const auto error = [&] { return int(std::lround(random.Between(-reach, reach))); };
        const int left = error(), top = error();
        return {box.x + left, box.y + top, std::max(1, box.width + error() - left),
                std::max(1, box.height + error() - top)};
    }

    void AskBoxes(double room)
    {
        const std::vector<Thing>& things = scene.Things();
        int symbols = 0;
        auto ask = [&](const Box& box, int code) {
            // Single digits pass through the same SquareAround as in the recognition, so the room
            // given to this method has no effect on them.
            if (net == NetId::SingleDigitsNet)
                return Add(SingleDigitList::SquareAround(Misplaced(Around(box))), code);
            const double side = std::max(box.Width(), box.Height()) * room * random.Around(1, 0.05);
            const Point centre = box.Centre();
            Add(SquareAt({centre.x + side * random.Between(-0.03, 0.03), centre.y + side * random.Between(-0.03, 0.03)},
                         side),
                code);
        };
        for (std::size_t i = 0; i < things.size(); ++i) {
            const int code = CodeForBox(things[i]);
            if (code == SymbolCode::OtherSymbol)
                continue;
            ask(things[i].box, code);
            ++symbols;
        }
        // Half as many tries again as there are symbols, and 4 more: 10 symbols give 19. Things
        // that do not qualify use up a try.
        for (int i = symbols * 3 / 2 + 4; i > 0; --i) {
            const Thing& thing = AnyThing();
            const double size = std::max(thing.box.Width(), thing.box.Height());
            if (CodeForBox(thing) != SymbolCode::OtherSymbol || size < 0.5 * s || size > 5 * s)
                continue;
            Box box = thing.box;
            // The index after this thing, found from its address. It holds because AnyThing
            // returns an element of this very list.
            const std::size_t next = &thing - things.data() + 1;
            // Joins up to two of the characters that follow, as long as each begins less than a
            // space after the box so far and to the right of its start. The second condition keeps
            // out the beginning of a new line of text.
            if (thing.what == What::Character && random.Chance(0.6))
                for (std::size_t n = next; n < things.size() && n < next + 2; ++n) // parts of words
                    if (things[n].what == What::Character && things[n].box.left - box.right < s &&
                        things[n].box.left > box.left)
                        box = box.Union(things[n].box);
            ask(box, SymbolCode::OtherSymbol);
        }
    }

    // Halves of time signatures

    void AskTimeNumbers()
    {
        const double room = (s + 1) / 4;
        auto ask = [&](const Box& box, bool upper, int code) {
            const double middle = box.Centre().x;
            // The upper number reaches from the top line to the middle one, positions 0 to 4, and
            // the lower from 4 to 8. The window takes its height from the staff and only its width
            // from the number.
            const double top = scene.RowOf(upper ? 0 : 4, middle) - room,
                         bottom = scene.RowOf(upper ? 4 : 8, middle) + room;
            const double side = s * random.Between(-0.1, 0.1);
            Add(Around({box.left - room + side, top + s * random.Between(-0.1, 0.1), box.right + room + side,
                        bottom + s * random.Between(-0.1, 0.1)}),
                code);
        };
        int symbols = 0;
        for (const Thing& thing : scene.Things())
            if (thing.what == What::TimeNumber) {
                // Both halves are as wide as the wider number.
                Box columns = thing.box;
                for (const Thing& sign : scene.Things())
                    if (sign.what == What::TimeSign && sign.box.Touches(thing.box))
                        columns = sign.box;
                const int number = thing.code;
                // Codes follow the number, so 4 is TimeSignNumber1 + 3. Numbers without a class,
                // such as 1 or 16, are asked about as other symbols.
                const bool known = (number >= 2 && number <= 9) || number == 12;
                ask(columns, thing.position < 4,
                    known ? SymbolCode::TimeSignNumber1 + number - 1 : SymbolCode::OtherSymbol);
                ++symbols;
            }
        for (int i = symbols * 3 / 2 + 4; i > 0; --i) {
            const Thing& thing = AnyThing();
            const double y = (thing.box.Centre().y - scene.RowOf(0, thing.box.Centre().x)) / s;
            if (thing.what == What::TimeNumber || thing.box.Width() > 4 * s || y < -1 || y > 5)
                continue;
            // Signs made of numbers are left out, since their box holds the very numbers that
            // should get a yes. Common and cut time stay in as examples of a no.
            if (thing.what == What::TimeSign && thing.code != SymbolCode::CommonTime &&
                thing.code != SymbolCode::CutTime)
                continue;
            Box box = thing.box;
            // Narrow things are given the width of a number, growing to the right. The test for
            // touching a number has to follow, because the wider box may reach one.
            if (box.Width() < 0.8 * s)
                box.right = box.left + s * random.Between(0.8, 2);
            if (Touches(What::TimeNumber, box))
                continue;
            ask(box, random.Chance(0.5), SymbolCode::OtherSymbol);
        }
    }

    bool Touches(What what, const Box& box) const
    {
        return std::any_of(scene.Things().begin(), scene.Things().end(),
                           [&](const Thing& thing) { return thing.what == what && thing.box.Touches(box); });
    }

    // Glyphs by their own box

    /// The classes without a meaning are for what else is left over on a page, each for its own kind.
    int CodeForGlyph(const Thing& thing)
    {
        // A result of 0 or less means that the thing is not asked about. The plain numbers are
        // class codes that end up in the training data, so each must stay with its kind and differ
        // from the others.
        switch (thing.what) {
        case What::Rest:
            return thing.code == SymbolCode::RestBar          ? int(SymbolCode::WholeRest)
                   : thing.code == SymbolCode::OldQuarterRest ? int(SymbolCode::QuarterRest)
                                                              : thing.code;
        case What::Accidental:
        case What::Pedal:
        case What::TimeSign:
            return thing.code;
        case What::Head:
            return thing.code == SymbolCode::WholeNote        ? int(SymbolCode::WholeNote)
                   : thing.code == SymbolCode::FilledNotehead ? int(SymbolCode::FilledHeadAlone)
                                                              : int(SymbolCode::HollowHeadAlone);
        case What::Note:
            return thing.code;
        case What::BeamedNotes:
            return 147;
        case What::Clef:
            // The code of a clef is its Glyph and not a SymbolCode, which is why it is translated
            // here.
            return Glyph(thing.code) == Glyph::ClefG   ? int(SymbolCode::TrebleClef)
                   : Glyph(thing.code) == Glyph::ClefF ? int(SymbolCode::BassClef)
                   : Glyph(thing.code) == Glyph::ClefC ? int(SymbolCode::CClef)
                                                       : 148;
        case What::Beam:
            return 102;
        case What::Slur:
        case What::Tie:
            return 103;
        case What::Barline:
            return 104;
        case What::Ledger:
            return 105;
        case What::Fermata:
            return 106;
        case What::Articulation:
            return 107;
        case What::Trill:
            return 108;
        case What::Dynamic:
            return Glyph(thing.code) == Glyph::LetterP ? 109 : Glyph(thing.code) == Glyph::LetterF ? 110 : 111;
        case What::Segno:
            return 133;
        case What::Coda:
            return 134;
        case What::Ornament:
            return 135;
        case What::Character:
            return thing.code >= '0' && thing.code <= '9' ? 136 : 137;
        case What::Hairpin:
        case What::Bracket:
            return 138;
        case What::Arpeggio:
            return 139;
        case What::MeasureRepeat:
            return 140;
        case What::Flags:
            return thing.code > 0 ? 144 : 0;
        case What::AugmentationDot:
        case What::StaccatoDot:
        case What::RepeatDot:
            return 145;
        case What::Stem:
            return 146;
        case What::TimeNumber:
            return 150;
        case What::GraceNote:
            return 143;
        default:
            return 0;
        }
    }
    static constexpr int BlankStaff = 149, MissedKeyWindow = 151;

    /// The windows in which the key signature's finders look for an accidental at this place.
    Box KeyWindow(int code, Point place)
    {
        // For a flat the place is its left edge, for the others the middle. With 20 pixels to a
        // space, a flat's window starts 40 above the row and is 56 or 50 high; a sharp's is 25 by
        // 60 and a natural's 25 by 70, both centred on the row.
        if (code == SymbolCode::Flat) {
            const double height = random.Chance(0.5) ? 3 * s - 4 : 2.5 * s;
            return {place.x, place.y - 2 * s, place.x + s + 1, place.y - 2 * s + height};
        }
        const double half = s * (code == SymbolCode::Sharp ? 1.5 : 1.75);
        return {place.x - 0.625 * s, place.y - half, place.x + 0.625 * s, place.y + half};
    }

    void AskGlyphs()
    {
        const double least = 0.5 * s;
        for (const Thing& thing : scene.Things()) {
            Box box = thing.box;
            const int code = CodeForGlyph(thing);
            if (code <= 0 || box.IsEmpty())
                continue;
            // Half of the single accidentals are shown through the window of the key signature's
            // finders, the rest by their own box like other glyphs. Both kinds carry the same
            // code.
            if (thing.what == What::Accidental && thing.code <= SymbolCode::Natural && random.Chance(0.5)) {
                const Point place{thing.code == SymbolCode::Flat ? box.left : box.Centre().x,
                                  scene.RowOf(thing.position, box.left)};
                Box window = KeyWindow(thing.code, place);
                const double aside = s * random.Between(-0.12, 0.12), down = s * random.Between(-0.12, 0.12);
                Add(Around({window.left + aside, window.top + down, window.right + aside, window.bottom + down}), code);
                continue;
            }
            if (box.Width() > 5.5 * s || thing.what == What::Beam || thing.what == What::Slur) { // a piece of it
                double piece = s * random.Between(0.6, 3);
                if (thing.what == What::Beam && piece > s && piece < 2.2 * s) // it would look like the bar of a rest
                    piece = s;
                // When the piece is longer than the thing, the left edge stays where it is and the
                // next line keeps the right edge within the thing.
                box.left = random.Between(box.left, std::max(box.left, box.right - piece));
                box.right = std::min(box.right, box.left + piece);
            }
            // Half the least size goes on each side. With 20 pixels to a space, a dot 4 wide
            // becomes 14 wide, and its height is treated the same way.
            if (box.Width() < least) // alone it is too small to be asked about
                box = Box{box.left - least / 2, box.top, box.right + least / 2, box.bottom};
            if (box.Height() < least)
                box = Box{box.left, box.top - least / 2, box.right, box.bottom + least / 2};
            // Most windows fit closely, but 3 in 10 may be off by three times as much. At 20
            // pixels to a space that is 1.2 or 3.6 pixels for each edge.
            const double off = std::max(0.5, (random.Chance(0.7) ? 0.06 : 0.18) * s);
            Add(Around({box.left + random.Between(-off, off), box.top + random.Between(-off, off),
                        box.right + random.Between(-off, off), box.bottom + random.Between(-off, off)}),
                code);
        }
        for (int i = 0; i < 3; ++i) {
            const double x = random.Between(0, scene.Page().width), y = scene.RowOf(random.Whole(-1, 9), x);
            const Box blank{x, y, x + s * random.Between(0.8, 3), y + s * random.Between(0.8, 4)};
            // Any touch of a known thing rules the place out, so apart from the staff the window
            // should be empty.
            if (std::none_of(scene.Things().begin(), scene.Things().end(),
                             [&](const Thing& thing) { return thing.box.Touches(blank); }))
                Add(Around(blank), BlankStaff);

            const Thing& thing = AnyThing();
            const int codes[] = {SymbolCode::Sharp, SymbolCode::Flat, SymbolCode::Natural};
            Point place = thing.box.Centre();
            place.y = scene.RowOf(random.Whole(-1, 8), place.x);
            const Box window = KeyWindow(random.Pick(codes), place);
            const Point middle = window.Centre();
            // Measured from the middle of the window, which for a flat lies above its row. Only
            // accidentals and rests rule a window out; other ink may well be in it.
            if (std::none_of(scene.Things().begin(), scene.Things().end(), [&](const Thing& other) {
                    const Point centre = other.box.Centre();
                    return (other.what == What::Accidental || other.what == What::Rest) &&
                           std::abs(centre.x - middle.x) < 0.7 * s && std::abs(centre.y - middle.y) < 1.2 * s;
                }))
                Add(Around(window), MissedKeyWindow);
        }
    }

    const Scene& scene;
    const Subject net;
    Random& random;
    const double s;
    std::vector<Question> questions;
};

} // namespace

std::vector<Question> QuestionsAbout(const Scene& scene, Subject net, Random& random)
{
    return Asker(scene, net, random).Ask();
}

bool CanLabel(NetId id) { return FindSquareNet(id) != nullptr; }

// Call it only for networks that CanLabel accepts, as Label uses the table row without testing for
// null.
std::vector<Question> LabelQuestions(const Scene& scene, NetId id, const std::vector<XYWHRect>& windows, Random& random)
{
    return Asker(scene, id, random).Label(windows);
}

// Gives only questions with the answer no. It too needs a network that CanLabel accepts, and a
// scene with at least one thing.
std::vector<Question> SuspectsOn(const Scene& scene, NetId id, Random& random)
{
    return Asker(scene, id, random).AskSuspects();
}

} // namespace vx::training
