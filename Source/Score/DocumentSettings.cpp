#include "Score/DocumentSettings.h"

#include "Framework/IO/MacPreferences.h"
#include "Framework/IO/PropertiesOwner.h"
#include "Resources/Commands.h"

#include <variant>

namespace vx {

namespace {

using Default = std::variant<bool, int32_t, uint32_t, const char*>;

struct Setting
{
    uint32_t id;
    Default value;
};

constexpr const char* Serif = "Times New Roman";
constexpr const char* SansSerif = "Arial";
constexpr uint32_t Black = 0;

/// Begins as the program's settings have it, where the user decides how new documents look.
constexpr Setting sharedSettings[] = {
    // Systems
    {8240, 5},    // which names parts have on the left
    {8241, true}, // number the first measure
    {setting::FirstBarNumber, 1},
    {8243, 2}, // where measure numbers stand
    {8254, 0}, // clefs in all systems
    {8247, 0}, // show lyrics
    {8248, 0}, // lines between staves
    {8352, true},
    {8251, true},
    {8252, true},
    {8253, true},
    // Score symbols
    {8208, 0}, // bracket of triplets
    {8209, false},
    {8213, Serif}, // octave lines
    {8214, 100},
    {8225, true}, // overlapping notes
    // Page numbers
    {8244, 2},
    {8245, 2},
    {8246, 1},
    {8300, 1},
};

constexpr Setting chordSettings[] = {
    {8194, 0}, {8196, true}, {8203, 100}, {8197, Serif}, {8193, Black}, {8200, false}, {8198, false}, {8201, 100},
};

constexpr Setting playbackSettings[] = {
    {setting::PlayMetre, 0}, {8322, false}, {8323, false}, {8324, 5}, {8326, 15}, {8388, false},
};

/// The font of one kind of text symbol; its five settings have numbers one after the other.
struct SymbolFont
{
    uint32_t firstId;
    const char* face;
    bool bold;
    bool italic;
};

constexpr SymbolFont symbolFonts[] = {
    {8256, Serif, true, true},       // multi-measure rests
    {8262, Serif, true, true},       // tuplets
    {8268, Serif, true, true},       // dynamics
    {8274, Serif, true, true},       // coda marks
    {8280, Serif, true, true},       // tempo
    {8286, Serif, false, true},      // expression
    {8293, SansSerif, false, false}, // measure numbers
};

template <size_t Count>
void DeclareAll(IPropertiesOwner& document, const Setting (&settings)[Count], bool fromProfile)
{
    struct Declaration
    {
        IPropertiesOwner& document;
        uint32_t id;
        bool fromProfile;

        void operator()(bool value) const { document.DeclareBool(id, fromProfile, value); }
        void operator()(int32_t value) const { document.DeclareInt(id, fromProfile, value); }
        void operator()(uint32_t value) const { document.DeclareDword(id, fromProfile, value); }
        void operator()(const char* value) const { document.DeclareString(id, fromProfile, value); }
    };
    for (const Setting& setting : settings)
        std::visit(Declaration{document, setting.id, fromProfile}, setting.value);
}

void DeclareSymbolFonts(IPropertiesOwner& document)
{
    for (const SymbolFont& font : symbolFonts) {
        document.DeclareString(font.firstId, false, font.face);
        document.DeclareBool(font.firstId + 1, false, font.bold);
        document.DeclareBool(font.firstId + 2, false, font.italic);
        document.DeclareBool(font.firstId + 3, false, false); // underlined
        document.DeclareInt(font.firstId + 4, false, 100);    // size in %
    }
}

} // namespace

void DeclareDocumentSettings(IPropertiesOwner& document)
{
    const ProfileBatch batch;
    document.CreatePageMap(false);
    DeclareSymbolFonts(document);
    document.DeclareCommand(setting::TextStyles, commands::TextStyles);
    DeclareAll(document, sharedSettings, true);
    DeclareAll(document, chordSettings, false);
    DeclareAll(document, playbackSettings, false);

    document.CreateMainMap(false);
    document.DeclareInt(setting::MeasureNumbersWhenShown, false, 2);
}

} // namespace vx
