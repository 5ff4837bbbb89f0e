/*
 * Turns the bytes of a report into text, rewrites its markup for Qt's rich text, and fits or
 * copies finished documents. The functions on text work by searching for exact tags and return the
 * changed page; those on documents change the one they are given. They share no state.
 */
#include "reportcontent.h"

#include "qvcommon/text/polish.h"
#include "qvcommon/text/qttext.h"

#include <QImage>
#include <QRegularExpression>
#include <QTextBlock>
#include <QTextDocumentFragment>

#include <algorithm>

using namespace Qt::StringLiterals;

QString DecodedReport(std::string_view page)
{
    constexpr std::size_t headLength = 1024;
    // Only the first 1024 bytes are searched; without the name there, the page is read as UTF-8.
    const bool isOurs = qv::FindNoCase(page.substr(0, headLength), "charset=windows-1250") != std::string_view::npos;
    return isOurs ? ToQt(page) : QString::fromUtf8(page.data(), qsizetype(page.size()));
}

QString AsInBrowsers(QString page)
{
    static const QRegularExpression above(u"<br>\\s*(?=<table)"_s), below(u"</table>\\s*<br>"_s),
        highCell(u"(<td[^>]*) valign='middle'([^>]* rowspan=)"_s);
    for (qsizetype end = 0; (end = page.indexOf("</table>"_L1, end)) >= 0; end += 8) {
        const qsizetype lastRow = page.lastIndexOf("<tr"_L1, end);
        if (lastRow < 0)
            continue;
        // The last row gets its lower line back, which otherwise nothing would draw.
        const QString row = page.sliced(lastRow, end - lastRow).remove("border-bottom:none;"_L1);
        page.replace(lastRow, end - lastRow, row);
        // The row may have become shorter, so the end of the table is found anew from its length.
        end = lastRow + row.size();
    }
    page.replace(highCell, u"\\1 valign='top'\\2"_s);
    // The order matters: "</table><br><table" first gets two breaks and then loses the one before
    // the table, so one remains. The other way round none would.
    return page.replace(below, u"</table>\n<br><br>"_s).replace(above, u"\n"_s);
}

QString WithBreaksInColumns(QString page)
{
    constexpr QLatin1StringView cell("<td width=50%"), blank("&nbsp;"), gap("&nbsp;&nbsp;");
    for (qsizetype start = page.indexOf(cell); start >= 0; start = page.indexOf(cell, start + 1)) {
        const qsizetype text = page.indexOf(u'>', start) + 1, end = page.indexOf("</td>"_L1, text);
        if (text == 0 || end < 0)
            break;
        QString line = page.sliced(text, end - text);
        const qsizetype lastGap = line.lastIndexOf(gap);
        // Hard blanks up to the last double one, or a single one at the start, keep the indent.
        // From "&nbsp;&nbsp;a&nbsp;b" comes "&nbsp;&nbsp;a b", which can break between the words.
        const qsizetype words = lastGap >= 0 ? lastGap + gap.size() : line.startsWith(blank) ? blank.size() : 0;
        page.replace(text, end - text, line.first(words) + line.sliced(words).replace(blank, " "_L1));
    }
    return page;
}

QString BeginningOf(const QString& page)
{
    constexpr int rows = 200;
    constexpr QLatin1StringView endOfRow("</tr>");
    qsizetype end = 0;
    for (int row = 0; row < rows && end >= 0; ++row)
        end = page.indexOf(endOfRow, end + 1);
    // With fewer than 200 ends of rows the page comes back whole. Otherwise it is cut behind the
    // 200th, inside a table, so the open tags are closed.
    return end < 0 ? page : page.first(end + endOfRow.size()) + u"</table></body></html>"_s;
}

void FitPictures(QTextDocument& document, qreal width)
{
    QTextCursor cursor(&document);
    for (QTextBlock block = document.begin(); block.isValid(); block = block.next())
        for (auto part = block.begin(); !part.atEnd(); ++part) {
            QTextImageFormat picture = part.fragment().charFormat().toImageFormat();
            if (!picture.isValid())
                continue;
            const QVariant loaded = document.resource(QTextDocument::ImageResource, picture.name());
            // Reckoned from the picture itself, not from its present width, so a later call with
            // more room can enlarge it again. At a width of 768, 900 becomes 768 and 300 stays
            // 300. A picture that did not load has width 0 and is left alone.
            const qreal wanted = std::min<qreal>(width, loaded.value<QImage>().width());
            if (wanted <= 0 || picture.width() == wanted)
                continue;
            picture.setWidth(wanted);
            cursor.setPosition(part.fragment().position());
            cursor.setPosition(part.fragment().position() + part.fragment().length(), QTextCursor::KeepAnchor);
            cursor.setCharFormat(picture);
        }
}

void CopyContent(const QTextDocument& from, QTextDocument& to)
{
    to.setMetaInformation(QTextDocument::DocumentTitle, from.metaInformation(QTextDocument::DocumentTitle));
    QTextCursor whole(&to);
    whole.beginEditBlock();
    // With everything selected, the insertion replaces what `to` held before.
    whole.select(QTextCursor::Document);
    whole.insertFragment(QTextDocumentFragment(&from));
    whole.endEditBlock();
}
