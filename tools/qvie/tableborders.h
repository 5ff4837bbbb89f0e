// Lines of tables in a report.
#pragma once

class QTextDocument;

// Cells beside each other share one line. Qt finds it anew for every cell, each time that it draws or lays out, which
// takes most of the time of a long list; with lines that belong to one cell each, the page looks the same.
void GiveEachLineToOneCell(QTextDocument& document);
