/*
 * Searches message maps for the entry that handles a message, from a class's own map up through
 * its bases. Fixed messages are matched by number, registered ones through the variable that holds
 * their number. The cached search stores its results without a lock.
 */
#include "Framework/Windows/MessageMap.h"

#include "Framework/Windows/Wnd.h"

#include <array>

namespace vx {

namespace {

const MessageMapEntry* FindRegistered(const MessageMap& map, uint32_t message)
{
    for (const MessageMapEntry& entry : map)
        if (entry.registered != nullptr && *entry.registered == message)
            return &entry;
    return nullptr;
}

} // namespace

const MessageMapEntry* FindMessageMapEntry(const MessageMap& map, uint32_t message, uint32_t code, uint32_t id)
{
    // Order matters: a wide id range listed first hides a single id after it.
    for (const MessageMapEntry& entry : map)
        if (entry.message == message && entry.code == code && entry.firstId <= id && id <= entry.lastId)
            return &entry;
    return nullptr;
}

const MessageMapEntry* FindMessageHandler(const MessageMap& classMap, uint32_t message)
{
    for (const MessageMap* map = &classMap; map != nullptr; map = map->base) {
        // Code and id are 0 because on::Message entries carry 0 in both.
        const MessageMapEntry* entry =
            message < msg::Registered ? FindMessageMapEntry(*map, message, 0, 0) : FindRegistered(*map, message);
        if (entry != nullptr)
            return entry;
    }
    return nullptr;
}

const MessageMapEntry* FindMessageHandlerCached(const MessageMap& map, uint32_t message)
{
    struct Slot
    {
        uint32_t message = 0;
        const MessageMap* map = nullptr;
        const MessageMapEntry* entry = nullptr;
    };
    static std::array<Slot, 512> cache;

    // Different pairs can share a slot, so both map and message are compared; a clash merely
    // replaces the older result. Maps are known by address and must therefore outlive the cache,
    // as static ones do.
    Slot& slot = cache[(message ^ reinterpret_cast<uintptr_t>(&map)) % cache.size()];
    if (slot.map != &map || slot.message != message)
        slot = {message, &map, FindMessageHandler(map, message)};
    return slot.entry;
}

namespace detail {

CWnd* Window(uint64_t widget) { return CWnd::FromWidget(Pointer<QObject>(widget)); }

bool IsWindowOf(uint64_t widget, const CCmdTarget& target) { return widget != 0 && Window(widget) == &target; }

} // namespace detail
} // namespace vx
