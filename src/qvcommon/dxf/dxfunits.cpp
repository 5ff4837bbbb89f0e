/*
 * Converts angles, colours and line widths between the program's units and those of the file.
 * Angles pass through WithinCircle, which brings them into one turn. The palette is worked out at
 * compile time, and both directions of the index conversion read it: one looks an index up, the
 * other searches for the nearest entry. Line widths are matched against a table of steps.
 */
#include "qvcommon/dxf/dxfunits.h"

#include "qvcommon/dxf/dxfentities.h"
#include "qvcommon/geometry/angles.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <tuple>

namespace {

using qv::Colour;

constexpr int paletteSize = 255;
constexpr int byLayer = 256;

// The 24 hues of the colour wheel, each in five brightnesses with full and with half saturation.
constexpr Colour HueColour(int index)
{
    constexpr int percent[] = {100, 65, 50, 30, 15};
    const int brightness = 255 * percent[index % 10 / 2];
    const bool isPale = index % 2 != 0;
    const int hue = index / 10 - 1; // in steps of 15 degrees from red
    // Within 60 degrees the second colour grows to the strength of the first, or falls from it.
    const int step = hue / 4 % 2 ? 4 - hue % 4 : hue % 4;
    // Index 30 has hue 2 and step 2: 255 strong, 25500 * 2 / 400 = 127 between and 0 weak, an
    // orange. Its pale neighbour 31 has 255, 191 and 127. Steps run to 4, so no part exceeds 255.
    const auto strong = static_cast<std::uint8_t>(brightness / 100);
    const auto weak = static_cast<std::uint8_t>(isPale ? brightness / 200 : 0);
    const auto between = static_cast<std::uint8_t>(isPale ? brightness * (4 + step) / 800 : brightness * step / 400);
    switch (hue / 4) {
    case 0:
        return Colour::FromRgb(strong, between, weak);
    case 1:
        return Colour::FromRgb(between, strong, weak);
    case 2:
        return Colour::FromRgb(weak, strong, between);
    case 3:
        return Colour::FromRgb(weak, between, strong);
    case 4:
        return Colour::FromRgb(between, weak, strong);
    default:
        return Colour::FromRgb(strong, weak, between);
    }
}

constexpr std::array<Colour, paletteSize + 1> MakePalette()
{
    std::array<Colour, paletteSize + 1> palette{};
    constexpr Colour first[] = {Colour::FromRgb(0, 0, 0),       Colour::FromRgb(255, 0, 0),
                                Colour::FromRgb(255, 255, 0),   Colour::FromRgb(0, 255, 0),
                                Colour::FromRgb(0, 255, 255),   Colour::FromRgb(0, 0, 255),
                                Colour::FromRgb(255, 0, 255),   Colour::FromRgb(0, 0, 0),
                                Colour::FromRgb(128, 128, 128), Colour::FromRgb(192, 192, 192)};
    constexpr Colour last[] = {Colour::FromRgb(10, 9, 9),      Colour::FromRgb(51, 51, 51),
                               Colour::FromRgb(102, 102, 102), Colour::FromRgb(153, 153, 153),
                               Colour::FromRgb(204, 204, 204), Colour::FromRgb(255, 255, 255)};
    std::ranges::copy(first, palette.begin());
    for (int i = 10; i < 250; ++i)
        palette[static_cast<std::size_t>(i)] = HueColour(i);
    std::ranges::copy(last, palette.begin() + 250);
    return palette;
}

constexpr std::array<Colour, paletteSize + 1> palette = MakePalette();

// Sum of the differences of the three parts, then the largest of them.
std::pair<int, int> Distance(Colour a, Colour b)
{
    const int red = std::abs(a.Red() - b.Red()), green = std::abs(a.Green() - b.Green()),
              blue = std::abs(a.Blue() - b.Blue());
    // Pairs compare by their first part, so the largest difference only decides between equal
    // sums: (10, 10, 10) is nearer than (30, 0, 0).
    return {red + green + blue, std::max({red, green, blue})};
}

double WithinCircle(double angle)
{
    // fmod keeps the sign of its input, so a negative rest needs one more circle.
    const double rest = std::fmod(angle, qv::FullCircle);
    return rest < 0 ? rest + qv::FullCircle : rest;
}

} // namespace

double Deg2Rad(double degrees)
{
    // 0 degrees, to the right, becomes a quarter circle and 90 becomes 0; 180 gives minus a
    // quarter, which WithinCircle turns into three quarters. Turns come off in degrees, where 360
    // is exact.
    return WithinCircle(qv::Pi / 2 - std::fmod(degrees, 360) * qv::Degree);
}

double Rad2Deg(double azimuth)
{
    return WithinCircle(qv::Pi / 2 - azimuth) / qv::Degree;
}

int ChangeColorRGB(Colour colour)
{
    return colour.Red() << 16 | colour.Green() << 8 | colour.Blue();
}

Colour ChangeColorRGB(int trueColour)
{
    const auto part = [trueColour](int shift) { return static_cast<std::uint8_t>(trueColour >> shift & 0xFF); };
    return Colour::FromRgb(part(16), part(8), part(0));
}

Colour QVAcadColor2RGB(int index)
{
    return index >= 1 && index <= paletteSize ? palette[static_cast<std::size_t>(index)] : qv::InheritedColour;
}

int QVGetCadColor(Colour colour)
{
    if (colour == qv::InheritedColour)
        return byLayer;
    if (colour == Colour{0xFFFFFF})
        return paletteSize;
    if (colour == Colour{0})
        return 7;
    // The search begins at 1, as QVAcadColor2RGB takes 0 for no colour. Only a smaller distance
    // replaces the find, so pure red gives 1 and not 10, which has the same colour.
    int nearest = 1;
    for (int i = 2; i <= paletteSize; ++i)
        if (Distance(palette[static_cast<std::size_t>(i)], colour) <
            Distance(palette[static_cast<std::size_t>(nearest)], colour))
            nearest = i;
    return nearest;
}

int GetLineWidth2Dxf(double millimetres)
{
    if (millimetres == qv::DxfWidthByLayer)
        return -1;
    struct Step
    {
        int upTo;
        int weight;
    };
    constexpr Step steps[] = {{0, 0},   {6, 5},     {10, 9},    {13, 13},   {16, 15},   {18, 18},   {22, 20},  {27, 25},
                              {32, 30}, {37, 35},   {45, 40},   {51, 50},   {53, 53},   {65, 60},   {75, 70},  {85, 80},
                              {95, 90}, {102, 100}, {112, 106}, {130, 120}, {149, 140}, {179, 158}, {205, 200}};
    // 0.35 is a little less than 35 hundredths.
    constexpr double rounding = 1e-6;
    // The sign goes only here, after the check for the layer's width. 0.32 falls in the step up to
    // 32 and gives 30; 0.33 goes on to the next and gives 35. From 2.06 on it is 211.
    const double hundredths = std::abs(millimetres) * 100 + rounding;
    for (const auto [upTo, weight] : steps)
        if (hundredths < upTo + 1)
            return weight;
    return 211;
}
