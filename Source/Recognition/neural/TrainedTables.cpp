#include "Recognition/neural/TrainedTables.h"

/// Written by TrainedTables.cmake; the last entry has no name.
extern "C" const struct
{
    const char* name;
    const unsigned char* begin;
    const unsigned char* end;
} vx_trained_tables[];

namespace vx {

TrainedTable FindTrainedTable(std::string_view name)
{
    for (auto* table = vx_trained_tables; table->name; ++table)
        if (table->name == name)
            return {table->begin, std::size_t(table->end - table->begin)};
    return {};
}

} // namespace vx
