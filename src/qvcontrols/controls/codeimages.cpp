#include "qvcontrols/controls/codeimages.h"

#include <QPainter>
#include <QPixmap>

#include <algorithm>
#include <array>

using namespace Qt::StringLiterals;

namespace {

// Each picture consists of signs; most stand seven times, once for each state.
struct Picture
{
    int index;
    std::u16string_view signs;
};
constexpr auto pictures = std::to_array<Picture>({
    {0, u"DZ"}, {1, u"DB"}, {2, u"+"},   {9, u"A"},    {16, u"-"},   {23, u"="},  {30, u"~"},
    {37, u"#"}, {44, u"i"}, {51, u"P"},  {58, u"-x"},  {65, u"=x"},  {72, u"~x"}, {79, u"#x"},
    {86, u"+"}, {93, u"-"}, {100, u"#"}, {107, u"lr"}, {114, u"Z#"}, {121, u"?"}, {122, u""},
});

enum State
{
    Plain,
    Ticked,
    Forbidden,
    Edited,
    Grey,
    GreyTicked,
    GreyForbidden
};

const QColor blue(30, 90, 200), purple(150, 50, 170), green(0, 140, 60), red(205, 30, 30);

void DrawLetter(QPainter& painter, char16_t letter, const QColor& colour, int left = 0)
{
    QFont font(u"Arial"_s);
    font.setPixelSize(12);
    font.setBold(true);
    painter.setFont(font);
    painter.setPen(colour);
    painter.drawText(QRect(left, 0, 16, 16), Qt::AlignCenter, QString(QChar(letter)));
}

void DrawSign(QPainter& painter, char16_t sign)
{
    const auto line = [&](const QColor& colour, int y) {
        painter.setPen(QPen(colour, 2));
        painter.drawLine(2, y, 14, y);
    };
    switch (sign) {
    case u'D':
        painter.setPen(Qt::gray);
        painter.setBrush(Qt::white);
        painter.drawRect(2, 1, 11, 13);
        break;
    case u'+':
        line(blue, 8);
        painter.drawLine(8, 2, 8, 14);
        break;
    case u'-':
        line(blue, 8);
        break;
    case u'=':
        line(purple, 6);
        line(purple, 11);
        break;
    case u'~':
        line(blue, 6);
        line(purple, 11);
        break;
    case u'#':
        painter.setPen(QPen(blue, 2));
        painter.setBrush(Qt::NoBrush);
        painter.drawRect(3, 4, 10, 8);
        break;
    case u'P':
        painter.setPen(Qt::darkGray);
        painter.setBrush(Qt::white);
        painter.drawRect(1, 2, 13, 11);
        painter.setPen(Qt::NoPen);
        painter.setBrush(red);
        painter.drawPolygon(QPolygon({{8, 4}, {11, 8}, {8, 12}, {5, 8}}));
        break;
    case u'x':
        painter.setPen(QPen(green, 1.5));
        painter.drawLine(9, 12, 15, 12);
        painter.drawLine(12, 9, 12, 15);
        break;
    case u'Z':
        DrawLetter(painter, u'Z', red);
        break;
    case u'l':
        DrawLetter(painter, u'Z', red, -3);
        break;
    case u'r':
        DrawLetter(painter, u'i', blue, 5);
        break;
    case u'B':
        DrawLetter(painter, u'B', green);
        break;
    case u'?':
        DrawLetter(painter, u'?', Qt::gray);
        break;
    default:
        DrawLetter(painter, sign, blue);
    }
}

void DrawState(QPainter& painter, int state)
{
    painter.setBrush(Qt::NoBrush);
    if (state == Ticked || state == GreyTicked) {
        painter.setPen(QPen(green, 2));
        painter.drawPolyline(QPolygon({{8, 12}, {10, 14}, {15, 8}}));
    } else if (state == Forbidden || state == GreyForbidden) {
        painter.setPen(QPen(red, 1.5));
        painter.drawEllipse(8, 8, 7, 7);
        painter.drawLine(10, 14, 14, 10);
    } else if (state == Edited) {
        painter.setPen(QPen(QColor(200, 140, 0), 2));
        painter.drawLine(9, 14, 14, 9);
    }
}

int BaseIndex(int kind, int flags, bool withLetterZ)
{
    const bool secondSet = flags & CQvCodeImageList::SecondSet;
    const bool withCross = flags & CQvCodeImageList::WithCross;
    const bool doubled = flags & 0x802;
    const bool open = flags & 0x401;
    switch (kind) {
    case 1:
        return secondSet ? 86 : 2;
    case 2:
    case 32:
        if (secondSet)
            return !open ? 93 : doubled ? 30 : 23;
        return (withCross ? 58 : 16) + (!open ? 0 : doubled ? 14 : 7);
    case 4:
    case 512:
        return withLetterZ ? 114 : secondSet ? 100 : withCross ? 79 : 37;
    case 8:
        return withLetterZ ? 107 : 44;
    case 16:
        return 9;
    case 128:
        return 51;
    default:
        return CQvCodeImageList::GetInvalideCodeImageIndex();
    }
}

} // namespace

int CQvCodeImageList::GetCodeImageIndex(int kind, int flags, int status, std::optional<std::string_view> first,
                                        std::optional<std::string_view> second, bool withLetterZ)
{
    if (kind == 64 || kind == 256)
        return kind == 64 ? 0 : 1;
    const int base = BaseIndex(kind, flags, withLetterZ);
    if (status == 2)
        return base + Edited;
    const bool compared = first && second && !second->empty();
    return base + (status == 1 ? Plain : Grey) + (!compared ? 0 : *first == *second ? Ticked : Forbidden);
}

QIcon CQvCodeImageList::GetCodeIcon(int index)
{
    if (index < 0 || index >= GetUserIconOffset())
        return {};
    const Picture& picture = *std::prev(std::ranges::upper_bound(pictures, index, {}, &Picture::index));
    const int state = index - picture.index;

    constexpr int scale = 2; // sharp on dense screens, too
    QPixmap pixmap(16 * scale, 16 * scale);
    pixmap.setDevicePixelRatio(scale);
    pixmap.fill(Qt::transparent);
    QPainter painter(&pixmap);
    painter.setRenderHint(QPainter::Antialiasing);
    for (const char16_t sign : picture.signs)
        DrawSign(painter, sign);
    painter.end();
    if (state >= Grey)
        pixmap = QIcon(pixmap).pixmap(QSize(16, 16), scale, QIcon::Disabled);
    painter.begin(&pixmap);
    painter.setRenderHint(QPainter::Antialiasing);
    DrawState(painter, state);
    painter.end();
    return pixmap;
}
