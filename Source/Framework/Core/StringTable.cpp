/*
 * Loads texts by id and fills in arguments, either printf style through FormatV or by placeholders
 * that are replaced in one pass. Inserted arguments are not searched again, so a "%1" within an
 * argument stays as it is. An id that LoadById refuses leads to an empty format.
 */
#include "Framework/Core/StringTable.h"

#include "Framework/Core/ProductTitle.h"
#include "Resources/ResourceTables.h"

namespace vx {

namespace {

constexpr uint32_t ProductTitleId = 128;

bool NeverHasText(uint32_t id) { return id == 500 || (id >= 502 && id <= 507); }

} // namespace

CString StringTableText(uint32_t id) { return ResourceText(id); }

bool CString::LoadById(uint32_t id)
{
    if (NeverHasText(id))
        return false;
    *this = id == ProductTitleId ? CString(ProductTitle) : StringTableText(id);
    return true;
}

void CString::FormatById(uint32_t id, ...)
{
    CString format;
    format.LoadById(id);
    va_list arguments;
    va_start(arguments, id);
    FormatV(format, arguments);
    va_end(arguments);
}

CString FormatPlaceholders(const char* text, std::initializer_list<const char*> arguments)
{
    std::string result;
    for (const char* at = text; *at != 0; ++at) {
        // A "%" at the very end reads the closing NUL here, fits no range and is copied.
        const char name = *at == '%' ? at[1] : 0;
        size_t index;
        if (name >= '1' && name <= '9')
            index = name - '1';
        else if (name >= 'A' && name <= 'Z')
            index = name - 'A' + 9;
        else {
            result += *at;
            continue;
        }
        // "%A" follows "%9", so it has index 9 and needs ten arguments. A null argument inserts
        // nothing.
        const char* argument = index < arguments.size() ? arguments.begin()[index] : "?";
        result += argument != nullptr ? argument : "";
        ++at;
    }
    return result;
}

CString FormatStringById1(uint32_t id, const char* first)
{
    CString text;
    text.LoadById(id);
    return FormatPlaceholders(text, {first});
}

CString FormatStringById2(uint32_t id, const char* first, const char* second)
{
    CString text;
    text.LoadById(id);
    return FormatPlaceholders(text, {first, second});
}

} // namespace vx
