/*
 * Splits the text of a label at its separators, stacks the lines at a fixed pitch and adds the
 * bars, the leader and a surrounding box. The alignment decides first how far the top baseline
 * lies from the place of the label, and all else is measured from that baseline. Distances are in
 * heights of the text and turn with the angle of the label. The first bar made also carries the
 * leader, so the order in which bars are made matters.
 */
#include "core/presentation/labellayout.h"

#include "core/register/alignments.h"
#include "qvcommon/geometry/vectors.h"

#include <algorithm>

namespace qv {

namespace {

// In heights of the text.
constexpr double linePitch = 1.46;
constexpr double barBelowBaseline = 0.23;

// Good for one call of Make, since drawing the leader changes the state. Label and measure are
// only referenced and must outlive it. `barOffset_` is computed from `lines_`, so it has to be
// declared after it.
class Layout
{
public:
    Layout(const OBJDESCSTC& label, const TextMeasure& measure)
        : label_(label), measure_(measure), lines_(SplitDescriptionText(label.text)),
          alignment_(HorizontalOf(label.horizontalAlignment)),
          // A text that begins with a bar leaves room for it.
          barOffset_(!lines_.empty() && lines_[0].text.empty() && lines_[0].underlined ? barBelowBaseline : 0)
    {
    }

    LabelLayout Make()
    {
        LabelLayout layout;
        if (lines_.empty() || label_.position.IsNull())
            return layout;
        const CQvPoint2 first = Below(label_.position, DropOfFirstLine());
        // A bar above the first text, as wide as that text. It hangs from a line one pitch higher:
        // 0.23 - 1.46 + 0.23 puts it 1 height above `first`, while the text stands 0.23 below.
        if (lines_[0].underlined && lines_[0].text.empty() && lines_.size() > 1)
            layout.bars.push_back(Bar(Below(first, barOffset_ - linePitch), WidthOf(lines_[1].text)));
        double widest = 0;
        std::size_t count = 0;
        CQvPoint2 position = first;
        for (const LabelLine& line : lines_) {
            if (line.text.empty())
                continue;
            // Only lines with text are counted, so an empty one takes no room here. After the loop
            // `position` is the last baseline, from which the box is built upwards.
            position = Below(first, linePitch * static_cast<double>(count++) + barOffset_);
            layout.texts.push_back(MakeText(line.text, position));
            const double width = WidthOf(line.text);
            widest = std::max(widest, width);
            // A leader that has found no bar yet gets one even under a plain line.
            if (line.underlined || needsLeader_)
                layout.bars.push_back(Bar(position, width));
        }
        if (widest > 0)
            layout.box = TextBox(position, label_.angle, alignment_, widest, label_.height, count);
        return layout;
    }

private:
    // A right angle clockwise from the direction of the text; negative heights go up.
    CQvPoint2 Below(const CQvPoint2& point, double heights) const
    {
        return GMPolar(point, label_.angle + Pi / 2, heights * label_.height);
    }
    double WidthOf(std::string_view text) const { return measure_.Width(text, label_.height); }

    // From the place of the label to the baseline of the first line, in heights; negative when that lies above.
    double DropOfFirstLine() const
    {
        const int alignment = label_.verticalAlignment;
        double drop = alignment == alignments::Middle ? 0.5 : alignment == alignments::Top ? 1 : 0;
        // The pitches between the first and the last text: an empty line at either end does not
        // count. Two lines with text give 1, and an empty line before a single text gives 0.
        const int pitches =
            static_cast<int>(lines_.size()) - 2 + !lines_.front().text.empty() - lines_.back().text.empty();
        if (lines_.size() < 2 || pitches < 0)
            return drop;
        // Two lines aligned to the middle give 0.5 - 0.73, so the baselines lie 0.23 above and
        // 1.23 below the place.
        if (alignment == alignments::Middle || alignment == alignments::Top)
            drop -= linePitch * pitches / 2;
        else if (alignment == alignments::Bottom || alignment == alignments::Baseline)
            drop -= linePitch * pitches;
        // Takes back the offset that Make adds to each line, so that a leading bar does not push
        // the text off its place.
        return drop - barOffset_;
    }

    TextItem MakeText(const std::string& text, const CQvPoint2& position) const
    {
        TextItem item;
        item.text = text;
        item.position = position;
        item.height = label_.height;
        item.angle = ItemAngle(label_.angle);
        item.horizontal = alignment_;
        return item;
    }

    // Below the line that stands on `position`. The first bar takes the leader.
    QvPoints3 Bar(const CQvPoint2& position, double width)
    {
        const double start = alignment_ == TextItem::Horizontal::Centre  ? -width / 2
                             : alignment_ == TextItem::Horizontal::Right ? -width
                                                                         : 0;
        const CQvPoint2 below = Below(position, barBelowBaseline);
        CQvPoint2 near = GMPolar(below, label_.angle, start);
        CQvPoint2 far = GMPolar(below, label_.angle, start + width);
        if (!needsLeader_)
            return {CQvPoint3(near), CQvPoint3(far)};
        needsLeader_ = false;
        // The leader goes to the nearer end first and then along the bar, so the line does not run
        // back over itself.
        if (GMVectLen(label_.leader, far) < GMVectLen(label_.leader, near))
            std::swap(near, far);
        return {CQvPoint3(label_.leader), CQvPoint3(near), CQvPoint3(far)};
    }

    const OBJDESCSTC& label_;
    const TextMeasure& measure_;
    std::vector<LabelLine> lines_;
    TextItem::Horizontal alignment_;
    double barOffset_;
    // True until Bar has drawn the leader; false from the start for a label without one.
    bool needsLeader_ = !label_.leader.IsNull();
};

} // namespace

// Anything but centre and right, values out of range included, counts as left.
TextItem::Horizontal HorizontalOf(int alignment)
{
    return alignment == alignments::Centre  ? TextItem::Horizontal::Centre
           : alignment == alignments::Right ? TextItem::Horizontal::Right
                                            : TextItem::Horizontal::Left;
}

std::vector<LabelLine> SplitDescriptionText(std::string_view text)
{
    std::vector<LabelLine> lines;
    // Runs up to and including the end, so a text that ends in a separator yields a last empty
    // line, which DropOfFirstLine takes into account.
    for (std::size_t start = 0; start <= text.size();) {
        const std::size_t bar = std::min(text.find("\\n", start), text.size());
        const std::size_t plain = std::min(text.find('|', start), text.size());
        const std::size_t end = std::min(bar, plain);
        // At the end of the text both searches give its size, so the last line is plain.
        const bool isUnderlined = bar < plain;
        LabelLine line{std::string(text.substr(start, end - start)), isUnderlined};
        // Of empty lines in a row the first stays, together with its bar.
        if (!line.text.empty() || lines.empty() || !lines.back().text.empty())
            lines.push_back(std::move(line));
        // The separator with the backslash has two characters, the other one. After the last line
        // this leads past the end and stops the loop.
        start = end + (isUnderlined ? 2 : 1);
    }
    // An empty text, or one of separators alone, has no lines at all.
    if (lines.size() == 1 && lines[0].text.empty())
        lines.clear();
    return lines;
}

LabelLayout LayOutLabel(const OBJDESCSTC& label, const TextMeasure& measure)
{
    return Layout(label, measure).Make();
}

QvPoints3 TextBox(const CQvPoint2& position, double angle, TextItem::Horizontal alignment, double width, double height,
                  std::size_t lines)
{
    const double start = alignment == TextItem::Horizontal::Centre  ? -width / 2
                         : alignment == TextItem::Horizontal::Right ? -width
                                                                    : 0;
    // Two lines reach 2.46 heights above the last baseline. `lines` must be at least 1, because 0
    // would wrap round to a huge number.
    const double up = height * (linePitch * static_cast<double>(lines - 1) + 1);
    const CQvPoint2 left = GMPolar(position, angle, start);
    const CQvPoint2 right = GMPolar(position, angle, start + width);
    return {CQvPoint3(left), CQvPoint3(GMPolar(left, angle - Pi / 2, up)),
            CQvPoint3(GMPolar(right, angle - Pi / 2, up)), CQvPoint3(right)};
}

} // namespace qv
