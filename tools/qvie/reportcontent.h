// What a report goes through on its way to the screen and to paper.
#pragma once

#include <QTextDocument>

// Wide pictures would push the text out of sight.
void FitPictures(QTextDocument& document, qreal width);
// Laid out once, by the measures that `to` has already.
void CopyContent(const QTextDocument& from, QTextDocument& to);
