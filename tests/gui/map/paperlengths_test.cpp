// Measures the map in a file for print, where lines are written as numbers and not as dots.
#include "samplemap.h"

#include <QBuffer>
#include <QPdfWriter>
#include <QTransform>

#include <cmath>
#include <gtest/gtest.h>

using namespace qv;
using namespace qv::test;

namespace {

// Millimetres.
struct Stroke
{
    double length;
    double width;
};

constexpr double millimetresPerPoint = 25.4 / 72;

// What the drawing operators of a page put on paper.
class PageReader
{
public:
    // In a page the operands stand before their operator, so numbers are gathered until another
    // word comes and are dropped after it. Words that Apply does not know change nothing else.
    std::vector<Stroke> Read(const QByteArray& content)
    {
        for (const QByteArray& word : content.simplified().split(' ')) {
            bool isNumber = false;
            const double number = word.toDouble(&isNumber);
            if (isNumber) {
                numbers_.push_back(number);
                continue;
            }
            Apply(word);
            numbers_.clear();
        }
        return strokes_;
    }

private:
    struct State
    {
        QTransform toPoints;
        double width = 1;
    };

    void Apply(const QByteArray& name)
    {
        const auto& n = numbers_;
        State& state = states_.back();
        if (name == "q")
            states_.push_back(State(state));
        else if (name == "Q")
            states_.pop_back();
        else if (name == "cm")
            state.toPoints = QTransform(n.at(0), n.at(1), n.at(2), n.at(3), n.at(4), n.at(5)) * state.toPoints;
        else if (name == "w")
            state.width = n.at(0);
        else if (name == "m")
            place_ = state.toPoints.map(QPointF(n.at(0), n.at(1)));
        else if (name == "l") {
            const QPointF next = state.toPoints.map(QPointF(n.at(0), n.at(1)));
            // Measured at once, with the matrix in force while the path is built; a later change
            // affects the width alone. A line of 425.2 points gives 150 mm.
            lengths_.push_back(QLineF(place_, next).length() * millimetresPerPoint);
            place_ = next;
        } else if (name == "S") {
            // The root of the determinant is the mean scale of the matrix, which turns the width
            // into points. Every segment of the path becomes a stroke of its own.
            const double scale = std::sqrt(std::abs(state.toPoints.determinant()));
            for (const double length : lengths_)
                strokes_.push_back({length, state.width * scale * millimetresPerPoint});
            lengths_.clear();
        } else if (name == "f" || name == "f*" || name == "n")
            lengths_.clear();
    }

    // Here 1 is a count: reading starts with a single default state, as a State cannot be made
    // from a number.
    std::vector<State> states_{1};
    std::vector<double> numbers_;
    std::vector<double> lengths_;
    std::vector<Stroke> strokes_;
    QPointF place_;
};

std::vector<Stroke> StrokesOf(const QByteArray& file)
{
    // The first stream of the file is the content of its page.
    const QByteArray start = "stream\n";
    const qsizetype from = file.indexOf(start) + start.size();
    const QByteArray packed = file.mid(from, file.indexOf("endstream", from) - from);
    // qUncompress wants the expected size in four bytes before the data, highest byte first; this
    // says 4096. The length is given because the bytes contain zeros.
    const QByteArray expectedSize("\0\0\x10\0", 4); // it grows where that is too little
    return PageReader().Read(qUncompress(expectedSize + packed));
}

QByteArray Print(const SampleMap& map, double metresPerMillimetre, int resolution)
{
    QBuffer file;
    file.open(QIODevice::WriteOnly);
    QPdfWriter writer(&file);
    writer.setPageSize(QPageSize(QPageSize::A4));
    writer.setResolution(resolution);
    QPainter painter(&writer);
    MapStyle paper = PlainStyle();
    paper.onPaper = true;
    paper.metresPerMillimetre = metresPerMillimetre;
    // The scale is dots per metre of terrain: 300 dpi is 11.81 dots per millimetre, which at 0.5 m
    // per millimetre makes 23.62.
    PaintMap(painter, {corner, resolution / 25.4 / metresPerMillimetre}, QRectF(painter.viewport()),
             {map.objects, {}, {}}, paper);
    // The writer completes the file when the painter ends, so the data may be read only after
    // this.
    painter.end();
    return file.data();
}

} // namespace

TEST(PaintMap, LengthsInAPrintedFileAreExact)
{
    for (const int resolution : {72, 300, 1200})
        for (const double metresPerMillimetre : {0.5, 1.0, 2.0}) {
            SCOPED_TRACE(testing::Message() << "1:" << 1000 * metresPerMillimetre << " at " << resolution << " dpi");
            // Takes millimetres on paper and returns the place on the map, so the expected lengths
            // are the same at any scale.
            const auto at = [&](double down, double right) {
                return At(down * metresPerMillimetre, right * metresPerMillimetre);
            };
            SampleMap map;
            map.Add(ObjectKind::Line, 1, List({Line({at(10, 10), at(10, 160)})}));
            // A slanted line, 120 mm down and 90 mm right, is again 150 mm long. At 72 dpi a dot
            // is 0.35 mm, so ends rounded to whole dots could miss the tolerance of 0.01.
            map.Add(ObjectKind::Line, 2, List({Line({at(20, 10), at(140, 100)}, {}, {}, 0.5)}));
            const std::vector<Stroke> strokes = StrokesOf(Print(map, metresPerMillimetre, resolution));
            // One straight line gives one stroke, and the order numbers 1 and 2 decide which comes
            // first.
            ASSERT_EQ(strokes.size(), 2u);
            EXPECT_NEAR(strokes[0].length, 150, 0.01);
            EXPECT_NEAR(strokes[0].width, 0.18, 0.001);
            EXPECT_NEAR(strokes[1].length, 150, 0.01);
            EXPECT_NEAR(strokes[1].width, 0.5, 0.001);
        }
}
