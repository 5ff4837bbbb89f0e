// A printed line whose text says itself how it is laid out, as in the head and foot of a list:
//
//     PrintTextLine(painter, line, u"1.05.2024\x1FWykaz działek\x1EStrona 1"_s);
//
// 0x1F centres what follows, 0x1E sets it to the right, 0x1C leads to it with dots, and a line feed begins a new line.
// Each of them doubled is the character itself.
#pragma once

#include <QRectF>
#include <QString>

#include <optional>

class QPainter;

struct tagPrintTextPart
{
    QString text;
    Qt::Alignment alignment = Qt::AlignLeft;
    bool hasDotLeader = false;
    bool beginsLine = false;
};

class GPrintTextLineParser
{
public:
    explicit GPrintTextLineParser(const QString& text) : text_(text) {}

    // Nothing behind the last part. An empty text has one, too.
    std::optional<tagPrintTextPart> GetNextPart();

private:
    QString text_;
    qsizetype position_ = 0;
    std::optional<tagPrintTextPart> next_ = tagPrintTextPart();
};

// `line` is the first one; further ones follow below.
void PrintTextLine(QPainter& painter, QRectF line, const QString& text);
// As many as fit, from the left.
void DrawDots(QPainter& painter, const QRectF& place);
