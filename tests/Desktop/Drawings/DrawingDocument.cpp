/*
 * Holds the shapes of a drawing and turns them into a file and back. Every edit ends in Changed,
 * which marks the document and tells its views. The file has the mark and the number of shapes,
 * then for each shape its kind, two points and its text with the length in front; Load and Store
 * must keep to the same order.
 */
#include "Desktop/Drawings/DrawingDocument.h"

#include "Framework/Commands/CmdUI.h"
#include "Framework/Commands/VXQtActionManager.h"
#include "Framework/IO/Archive.h"
#include "Framework/IO/MirrorFile.h"
#include "Resources/Commands.h"

namespace vx {

namespace {

// The lowest byte, 0x44, is the D, so the word is readable in a file that stores the low byte
// first.
constexpr uint32_t FileMark = 0x57415244; // "DRAW"

void StorePoint(CArchive& archive, CPoint point)
{
    archive.WriteNumber(point.x);
    archive.WriteNumber(point.y);
}

CPoint LoadPoint(CArchive& archive)
{
    const auto x = archive.ReadNumber<int32_t>();
    return {x, archive.ReadNumber<int32_t>()};
}

} // namespace

void CDrawingDocument::RegisterCommands()
{
    RegisterCommandTable<CDrawingDocument>(CommandTarget::Document, {{commands::Delete, &CDrawingDocument::RemoveLast,
                                                                      [](CDrawingDocument* document, CCmdUI* ui) {
                                                                          // Keeps the command off for an empty drawing, where
                                                                          // RemoveLast would have nothing to remove.
                                                                          ui->SetEnabled(!document->shapes.empty());
                                                                      }}});
}

void CDrawingDocument::Add(const Shape& shape)
{
    shapes.push_back(shape);
    Changed();
}

void CDrawingDocument::ReplaceLast(const Shape& shape)
{
    // There must be a shape already: back() of an empty vector is undefined.
    shapes.back() = shape;
    Changed();
}

void CDrawingDocument::RemoveLast()
{
    shapes.pop_back();
    Changed();
}

void CDrawingDocument::Changed()
{
    SetModified(true);
    NotifyAllViews(nullptr);
}

// The file

void CDrawingDocument::Serialize(CArchive& archive)
{
    if (archive.IsLoading())
        Load(archive);
    else
        Store(archive);
}

void CDrawingDocument::Load(CArchive& archive)
{
    if (archive.ReadNumber<uint32_t>() != FileMark)
        ThrowArchiveException(ArchiveCause::BadClass);
    for (uint32_t left = archive.ReadCount(); left > 0; --left) {
        Shape shape;
        shape.kind = static_cast<ShapeKind>(archive.ReadNumber<uint8_t>());
        // Values 0 to 2 are kinds. A 3 would get past the cast unnoticed and match no case when
        // the shape is drawn.
        if (shape.kind > ShapeKind::Stamp)
            ThrowArchiveException(ArchiveCause::BadClass);
        shape.start = LoadPoint(archive);
        shape.end = LoadPoint(archive);
        std::string text(archive.ReadCountToAllocate(), 0);
        // Fewer bytes than announced mean that the file was cut off.
        if (archive.Read(text.data(), text.size()) < text.size())
            ThrowArchiveException(ArchiveCause::EndOfFile);
        shape.text = text;
        // Shapes are only appended, so the list has to be empty before loading.
        shapes.push_back(shape);
    }
}

void CDrawingDocument::Store(CArchive& archive) const
{
    archive.WriteNumber(FileMark);
    archive.WriteCount(static_cast<uint32_t>(shapes.size()));
    for (const Shape& shape : shapes) {
        archive.WriteNumber(static_cast<uint8_t>(shape.kind));
        StorePoint(archive, shape.start);
        StorePoint(archive, shape.end);
        // The length goes first because the text is stored without an end mark.
        archive.WriteCount(static_cast<uint32_t>(shape.text.GetLength()));
        archive.Write(static_cast<const char*>(shape.text), static_cast<size_t>(shape.text.GetLength()));
    }
}

bool CDrawingDocument::OnSaveDocument(const CString& path)
{
    CMirrorFile file;
    CFileException error;
    // The exception object is a local variable and must not be deleted by whoever handles it.
    error.autoDelete = false;
    if (!file.Open(path, CFile::Create, &error))
        ThrowFileExceptionCause(error.cause, error.osError, path);
    CArchive archive(file, CArchive::Storing, this);
    Store(archive);
    file.Close();
    SetModified(false);
    return true;
}

} // namespace vx
