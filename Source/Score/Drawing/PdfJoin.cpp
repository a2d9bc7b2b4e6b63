// A PDF file is a row of numbered objects and a table of where they begin. Each object is a dictionary, in which "7 0
// R" refers to object 7, and may have a stream of packed data behind it.

#include "Score/Drawing/PdfJoin.h"

#include <QList>

#include <algorithm>
#include <cctype>

namespace vx {

namespace {

constexpr char Reference[] = " 0 R";

class PdfReader
{
public:
    explicit PdfReader(const QByteArray& pdf) : pdf(pdf)
    {
        const int table =
            pdf.mid(pdf.lastIndexOf("startxref") + int(sizeof "startxref")).trimmed().split('\n')[0].toInt();
        const QList<QByteArray> lines = pdf.mid(table).split('\n');
        const int count = lines[1].split(' ')[1].toInt();
        for (int number = 0; number < count; ++number)
            starts.push_back(number == 0 ? table : lines[2 + number].left(10).toInt());
        info = FindReference(pdf.mid(table), "/Info ");
        root = FindReference(pdf.mid(table), "/Root ");
        pages = FindReference(GetObject(root), "/Pages ");
    }

    int GetCount() const { return int(starts.size()); } ///< One more than the last object's number.

    QByteArray GetObject(int number) const
    {
        const int start = starts[size_t(number)];
        int end = starts[0]; // The table stands behind all objects.
        for (const int other : starts) {
            if (other > start)
                end = std::min(end, other);
        }
        return pdf.mid(start, end - start);
    }

    int info = 0;
    int root = 0;
    int pages = 0;

private:
    static int FindReference(const QByteArray& text, const char* key)
    {
        return text.mid(text.indexOf(key) + int(qstrlen(key))).split(' ')[0].toInt();
    }

    const QByteArray& pdf;
    std::vector<int> starts; ///< By the objects' numbers; that of the table has the number 0, which no object has.
};

/// The object with other numbers in all its references.
template <class NewNumber>
QByteArray Renumber(const QByteArray& object, NewNumber newNumber)
{
    const int stream = object.indexOf("\nstream");
    const int end = stream < 0 ? object.size() : stream;
    QByteArray renumbered;
    int done = 0;
    for (int at = object.indexOf(Reference); at >= 0 && at < end; at = object.indexOf(Reference, at + 1)) {
        int digits = at;
        while (digits > 0 && std::isdigit(static_cast<unsigned char>(object[digits - 1])))
            --digits;
        renumbered += object.mid(done, digits - done);
        renumbered += QByteArray::number(newNumber(object.mid(digits, at - digits).toInt()));
        done = at;
    }
    return renumbered + object.mid(done);
}

/// What ends a file: where its objects begin, by their numbers, and who is who among them.
QByteArray TableOfObjects(const std::vector<int>& starts, int place, const PdfReader& named)
{
    const QByteArray count = QByteArray::number(int(starts.size()));
    QByteArray table = "xref\n0 " + count + "\n0000000000 65535 f \n";
    for (size_t number = 1; number < starts.size(); ++number) {
        const bool isUnused = starts[number] == 0;
        table +=
            QByteArray::number(starts[number]).rightJustified(10, '0') + (isUnused ? " 65535 f \n" : " 00000 n \n");
    }
    return table + "trailer\n<<\n/Size " + count + "\n/Info " + QByteArray::number(named.info) + Reference +
           "\n/Root " + QByteArray::number(named.root) + Reference + "\n>>\nstartxref\n" + QByteArray::number(place) +
           "\n%%EOF\n";
}

} // namespace

QByteArray JoinPdfs(const std::vector<QByteArray>& pdfs)
{
    const PdfReader first(pdfs.front());
    QByteArray joined = pdfs.front().left(pdfs.front().indexOf("1 0 obj"));
    std::vector<int> starts(1);
    QByteArray kids;
    int pageCount = 0;
    const auto add = [&](int number, const QByteArray& object) {
        starts.resize(std::max(starts.size(), size_t(number) + 1));
        starts[size_t(number)] = joined.size();
        joined += QByteArray::number(number) + object.mid(object.indexOf(' '));
    };

    for (const QByteArray& pdf : pdfs) {
        const PdfReader reader(pdf);
        const int shift = &pdf == &pdfs.front() ? 0 : int(starts.size()) - 1;
        const auto renumber = [&](const QByteArray& object) {
            return Renumber(object, [&](int number) { return number == reader.pages ? first.pages : number + shift; });
        };
        for (int number = 1; number < reader.GetCount(); ++number) {
            const QByteArray object = reader.GetObject(number);
            if (number == reader.pages) {
                const int list = object.indexOf('[') + 1;
                const QByteArray ofPdf = renumber(object.mid(list, object.indexOf(']') - list));
                kids += ofPdf;
                pageCount += ofPdf.count(Reference);
            }
            else if (shift == 0 || (number != reader.info && number != reader.root))
                add(number + shift, shift == 0 ? object : renumber(object));
        }
    }
    add(first.pages, " 0 obj\n<<\n/Type /Pages\n/Kids\n[" + kids + "]\n/Count " + QByteArray::number(pageCount) +
                         "\n/ProcSet [/PDF /Text /ImageB /ImageC]\n>>\nendobj\n");

    return joined + TableOfObjects(starts, joined.size(), first);
}

} // namespace vx
