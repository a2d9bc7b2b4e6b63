/*
 * Edits key and time signatures by turning their members into a list index or a text and back. A
 * key goes through the index, a metre through free text that ReadSignatureText checks when the
 * data is saved. A denominator of 0 marks the signs C and C|, so it must not be accepted as a
 * typed note value, and GetSignatureText relies on it to write the signs again.
 */
#include "UI/Dialogs/Symbols/SignatureDialogs.h"

#include "Framework/Dialogs/DataExchangeContext.h"
#include "Score/Chunks/Signs/KeySignatureChunk.h"
#include "UI/Dialogs/Symbols/ChoiceExchange.h"
#include "forms/ui_CKeySignaturePropertiesDlg.h"
#include "forms/ui_CTimeSignaturePropertiesDlg.h"

#include <algorithm>
#include <cstdlib>

namespace vx {

namespace {

constexpr int CourtesyButton = 1158;
constexpr int SignatureList = 2036;

constexpr long LargestNumerator = 255;
constexpr long LargestDenominator = 128;

/// What follows the number does not count. A text that begins with none is 0.
long LeadingNumber(const QString& text) { return std::strtol(text.toLatin1().constData(), nullptr, 10); }

/// "2+2+3" has 7 beats. Returns 0 where a number is missing.
long SumOfBeats(const QString& text)
{
    long sum = 0;
    for (const QString& group : text.split(QLatin1Char('+'))) {
        const long beats = LeadingNumber(group);
        // An empty group spoils the whole sum: "3++2" gives 0, and the metre is refused.
        if (beats == 0)
            return 0;
        sum += beats;
    }
    return sum;
}

} // namespace

CKeySignaturePropertiesDlg::CKeySignaturePropertiesDlg(CWnd* parentWindow) : CDialog(parentWindow)
{
    SetSizePolicy(Size::Fixed, Size::Fixed);
    SetForm<Ui::CKeySignaturePropertiesDlg>(*this);
}

void CKeySignaturePropertiesDlg::ExchangeData(DataExchangeContext& exchange)
{
    DataExchangeCheck(exchange, CourtesyButton, hideCourtesy);
    // Index 0 stands for MaxCount flats and index MaxCount for no signs.
    int32_t index = sharps + CKeySignatureChunk::MaxCount;
    DataExchangeChoice(exchange, SignatureList, index);
    sharps = index - CKeySignatureChunk::MaxCount;
}

CTimeSignaturePropertiesDlg::CTimeSignaturePropertiesDlg(CWnd* parentWindow) : CDialog(parentWindow)
{
    SetSizePolicy(Size::Fixed, Size::Fixed);
    // By default an editable box completes typed text from its list, which could alter a metre
    // that merely begins like a listed one.
    SetForm<Ui::CTimeSignaturePropertiesDlg>(
        *this, [](Ui::CTimeSignaturePropertiesDlg& form) { form.combo1->setCompleter(nullptr); });
}

void CTimeSignaturePropertiesDlg::ExchangeData(DataExchangeContext& exchange)
{
    CString text = GetSignatureText();
    DataExchangeComboText(exchange, SignatureList, text);
    if (exchange.save && !ReadSignatureText(text.ToQString().trimmed())) {
        ShowMessageBox(CString(tr("Please enter a time signature such as 3/4, 12/8, C or C|.")), nullptr, box::Warning);
        exchange.Fail();
    }
    DataExchangeCheck(exchange, CourtesyButton, hideCourtesy);
}

QString CTimeSignaturePropertiesDlg::GetSignatureText() const
{
    if (denominator != 0)
        return QStringLiteral("%1/%2").arg(numerator).arg(denominator);
    return numerator == 2 ? QStringLiteral("C|") : QStringLiteral("C");
}

bool CTimeSignaturePropertiesDlg::ReadSignatureText(const QString& text)
{
    const bool isCutTime = text.compare(QLatin1String("C|"), Qt::CaseInsensitive) == 0;
    if (isCutTime || text.compare(QLatin1String("C"), Qt::CaseInsensitive) == 0) {
        numerator = isCutTime ? 2 : 4;
        denominator = 0;
        return true;
    }

    // Without a slash the one number is both: "4" is 4/4.
    const int slash = text.indexOf(QLatin1Char('/'));
    // With no slash, left(-1) and mid(0) both yield the whole text. "3" then fails as a note
    // value, and "2+2" as a sum of metres.
    const long beats = SumOfBeats(text.left(slash));
    const long beatValue = LeadingNumber(text.mid(slash + 1));
    // The search starts at the slash, so "2+2+3/8" passes and becomes 7/8. The max is needed
    // because indexOf counts a negative start from the end.
    const bool isSumOfMetres = text.indexOf(QLatin1Char('+'), std::max(slash, 0)) >= 0; // as "2/4+3/8"
    // A power of two shares no bit with the number below it: 8 & 7 is 0, but 6 & 5 is 4. That test
    // alone would let 0 through, hence the lower limit.
    const bool isNoteValue =
        !isSumOfMetres && beatValue >= 1 && beatValue <= LargestDenominator && (beatValue & (beatValue - 1)) == 0;
    if (beats == 0 || beats < -LargestNumerator || beats > LargestNumerator || !isNoteValue)
        return false;
    // A minus sign is dropped, so "-3/4" becomes 3/4.
    numerator = int32_t(std::abs(beats));
    denominator = int32_t(beatValue);
    return true;
}

} // namespace vx
