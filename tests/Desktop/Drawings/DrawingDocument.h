/*
 * Declares the document that owns the shapes, which views read through a constant reference and
 * change only through its methods, so that no edit misses the notification.
 */
#pragma once

#include "Desktop/Drawings/Drawing.h"
#include "Framework/Document/Document.h"

namespace vx {

class CCmdUI;

/// A drawing in a file.
class CDrawingDocument : public CDocument
{
    VX_CREATABLE_CLASS(CDrawingDocument, CDocument)

public:
    static void RegisterCommands();

    const std::vector<Shape>& GetShapes() const { return shapes; }
    void Add(const Shape& shape);
    void ReplaceLast(const Shape& shape);
    void RemoveLast();

    // Goes past Changed, so it neither marks the document nor tells the views.
    void ClearContents() override { shapes.clear(); }
    void Serialize(CArchive& archive) override;
    bool OnSaveDocument(const CString& path) override;

private:
    void Load(CArchive& archive);
    void Store(CArchive& archive) const;
    void Changed();

    std::vector<Shape> shapes;
};

} // namespace vx
