// What a report goes through on its way to the screen and to paper.
#pragma once

#include <QString>
#include <QTextDocument>

#include <string_view>

// Pages of the program are in its code page; others tell theirs at the beginning, and most are UTF-8 today.
QString DecodedReport(std::string_view page);
// What the text document would show in another way than browsers do: an empty line more above a table and one less
// below it, no line at the end of a table whose rows have none between them, and on paper the text of a cell over
// several rows across the head of the next page.
QString AsInBrowsers(QString page);
// Comparisons line their texts up with blanks that hold a line together, so one long value pushes the second column out
// of sight. Behind the last gap of a line its words may part.
QString WithBreaksInColumns(QString page);
// As much as a screen or two show, so that whoever opens a long list sees it at once.
QString BeginningOf(const QString& page);

// Wide pictures would push the text out of sight.
void FitPictures(QTextDocument& document, qreal width);
// Laid out once, by the measures that `to` has already.
void CopyContent(const QTextDocument& from, QTextDocument& to);
