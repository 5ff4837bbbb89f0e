// A report of tables, texts and pictures. The same calls, made in reading order, give an HTML page, a text, a CSV file
// or a workbook:
//
//     CQvReport report("Porównanie współrzędnych"_pl, style);
//     report.PutText("Punkty", {.style = CQvReport::Bold});
//     report.Table();
//     report.Row(CQvReport::HeaderGrey);
//     report.Cell("Nr");
//     report.Cell("X [m]");
//     for (const Point& point : points) {
//         report.Row();
//         report.Cell(point.name);
//         report.Cell(point.x, 2, {.across = CQvReport::Right});
//     }
//     const CQvError error = report.GetResult(file);
//
// Texts are shown as they are, whatever signs they hold. Rows go to the disk while they are made, so a report may be
// as long as its format allows.
#pragma once

#include "qvcommon/base/colour.h"
#include "qvcommon/base/flags.h"
#include "qvcommon/base/result.h"

#include <concepts>
#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

class CQvImgStamp;

namespace qv {

class ImageTools;
class ReportOutput;

} // namespace qv

// How the pieces of a report look.
struct CQvReportForms
{
    enum class Style
    {
        Html = 0,
        Text = 1, // cells are separated by tabs
        Csv = 2,
        Xls = 3,
        Xlsx = 4
    };
    enum class TableStyle
    {
        Plain = 0,    // without borders
        Bordered = 1, // neighbours share their borders
        Separate = 2
    };
    enum HAllign
    {
        Left = 0,
        Centre = 1,
        Right = 2
    };
    enum VAllign
    {
        Top = 0,
        Middle = 1,
        Bottom = 2
    };
    enum TextStyle
    {
        Normal = 0,
        Bold = 1,
        Italic = 2,
        Underlined = 3,
        Monospaced = 4,
        StruckThrough = 5
    };
    enum class Border
    {
        None = 1,
        Left = 2,
        Right = 4,
        Top = 8,
        Bottom = 16,
        Dotted = 32,
        Dashed = 64,
        Sides = Left | Right,
        All = Sides | Top | Bottom
    };
    using Color = std::optional<qv::Colour>;
    static constexpr qv::Colour HeaderGrey{0xE0E0E0};

    struct CellForm
    {
        HAllign across = Left;
        VAllign down = Middle;
        qv::Flags<Border> borders = {}; // empty: as the table has them
        int rowSpan = 1;
        int columnSpan = 1;
        Color colour = {};
        TextStyle style = Normal;
        bool isHeader = false;
        bool isVertical = false;
    };
    struct TextForm
    {
        TextStyle style = Normal;
        bool isCentred = false;
        // Without it the next text goes on in the same line.
        bool lineBreak = true;
    };
};

QV_FLAG_OPERATORS(CQvReportForms::Border)

class CQvReport : public CQvReportForms
{
public:
    explicit CQvReport(std::string_view title = {}, Style style = Style::Html);
    ~CQvReport();
    CQvReport(CQvReport&&) noexcept;
    CQvReport& operator=(CQvReport&&) noexcept;

    Style GetStyle() const { return style_; }

    void Table(TableStyle style = TableStyle::Bordered, std::string_view caption = {}, HAllign captionAllign = Centre);
    void Row(Color colour = {});
    void Cell(std::string_view text, const CellForm& form = {});
    template <std::integral Integer>
    void Cell(Integer value, const CellForm& form = {})
    {
        Cell(std::string_view(std::to_string(value)), form);
    }
    // A value that is not set gives an empty cell.
    void Cell(double value, int decimals, const CellForm& form = {});

    // A paragraph; it ends an open table.
    void PutText(std::string_view text, const TextForm& form = {});
    // The picture is copied into the folder beside the report, under `name`, which may have a folder of its own.
    void PutImage(const std::filesystem::path& source, std::string_view name, std::string_view alternativeText = {});
    // A new page with a heading, or a new sheet of the workbook.
    void PutSheet(std::string_view name);
    void PageBreak();

    struct Saving
    {
        bool checksum = false;
        // Puts the report behind what the file holds already. Workbooks cannot be extended.
        bool extend = false;
        const CQvImgStamp* stamp = nullptr; // drawn onto the pictures
        // Pictures are only copied without them.
        qv::ImageTools* imageTools = nullptr;
    };
    // Ends the report and writes it. After a failure the file is as it was.
    CQvError GetResult(const std::filesystem::path& file, const Saving& saving);
    CQvError GetResult(const std::filesystem::path& file) { return GetResult(file, {}); }
    // The text itself; workbooks have none.
    qv::Result<std::string> GetResult();

private:
    Style style_;
    std::unique_ptr<qv::ReportOutput> output_;
};
