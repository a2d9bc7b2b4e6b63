#pragma once

#include "Score/Chunks/SimpleMeasureChunk.h"

namespace vx {

/// How loud it is from here on: from ppp to ffff, or a text of the user's own.
class CDynaSymbolChunk : public CSimpleMeasureChunk
{
public:
    explicit CDynaSymbolChunk(int32_t id, int32_t kind = 0);

    int32_t GetVolume() const { return volume; } ///< the velocity that it sets
    void SetVolume(int32_t velocity) { volume = velocity; }

    CString GetName() const override { return text; } ///< empty: the sign of its kind
    void SetName(const CString& newText) override;
    void UpdateWidth() override;
    uint32_t GetCommandId() const override;

    void ReadBody(CEnfInStream& stream) override;

protected:
    void WriteBody(CEnfOutStream& stream, bool markedOnly) const override;

private:
    int32_t volume;
    CString text;
};

} // namespace vx
