/*
 * Writes the entered data of a network as text in bracketed sections and reads such text back into
 * a model. Both directions go through the same field lists, so they agree on the order of the
 * columns. The reader passes over the text three times: for the terrain height, for the fixed
 * points, and for the observations in the order in which they stand. Each row it takes goes
 * through EnterRow, where a contradiction becomes a question; a change that is not done ends the
 * reading.
 */
#include "core/network/networkfile.h"

#include "core/network/networkentry.h"
#include "qvcommon/files/linereader.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/trim.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <optional>

namespace qv {

namespace {

constexpr std::string_view withErrors = "_B";
constexpr std::string_view terrainSection = "WYSOKOŚĆ TERENU"_pl;

template <typename Row>
std::string_view SectionOf()
{
    switch (TableOf<Row>) {
    case NetworkTable::Directions:
        return "KIERUNKI";
    case NetworkTable::Traverses:
        return "CIĄGI"_pl;
    case NetworkTable::Angles:
        return "KĄTY"_pl;
    case NetworkTable::Edges:
        return "AZYMUTY/BOKI";
    default:
        return "PUNKTY STAŁE"_pl;
    }
}

// Rows of these types carry `isFirst`, which has no column of its own: the start of a section
// stands for it.
template <typename Row>
constexpr bool isSight = std::is_base_of_v<NetworkSight, Row>;

// Values that are not set leave their field empty, but the commas stay, so each value keeps its
// column: a station with nothing but its number gives "101,,,,".
template <typename Row>
std::string LineOf(const Row& row)
{
    std::string line;
    char separator = 0;
    for (const NetworkField<Row>& field : FieldsOf<Row>()) {
        if (separator)
            line += separator;
        separator = ',';
        if (field.IsText())
            line += row.*field.Text();
        else if (const double value = row.*field.Value(); IsSet(value))
            line += FormatGeneral(value);
    }
    return line;
}

class Writer
{
public:
    explicit Writer(const NetworkModel& model) : model_(model) {}

    // Moves the text out, so a Writer serves for one call.
    std::string Write(std::string_view title)
    {
        text_ = ';' + std::string(title) + '\n';
        WriteRows(model_.Rows<DIRECTIONDATA_STC>());
        WriteRows(model_.Rows<SEQUENCEDATA_STC>());
        WriteRows(model_.Rows<ANGLEDATA_STC>());
        WriteRows(model_.Rows<EDGEDATA_STC>());
        WriteRows(model_.FixedPoints());
        if (model_.TerrainHeight() != 0)
            text_ += "\n[" + std::string(terrainSection) + "]\n" + FormatGeneral(model_.TerrainHeight()) + '\n';
        return std::move(text_);
    }

private:
    template <typename Row>
    void WriteHead()
    {
        text_ += '[' + std::string(SectionOf<Row>());
        if (TableOf<Row> != NetworkTable::FixedPoints)
            text_ += withErrors;
        text_ += "]\n";
        // The column names become a comment line, which the reader skips without taking it for the
        // first row.
        char separator = ';';
        for (const NetworkField<Row>& field : FieldsOf<Row>()) {
            text_ += separator;
            text_ += field.inFile;
            separator = ',';
        }
        text_ += '\n';
    }

    template <typename Row>
    void WriteRows(const std::vector<Row>& rows)
    {
        if (rows.empty() || !model_.Has(TableOf<Row>))
            return;
        text_ += '\n';
        for (std::size_t i = 0; i < rows.size(); ++i) {
            if constexpr (isSight<Row>) {
                // Each first row opens a section of its own, which is how the reader knows a
                // station or the start of a traverse.
                if (rows[i].isFirst || i == 0)
                    WriteHead<Row>();
                if (!rows[i].isFirst && i == 0)
                    text_ += '\n'; // else the row would be read as a first one
            } else if (i == 0) {
                WriteHead<Row>();
            }
            text_ += LineOf(rows[i]) + '\n';
        }
    }

    const NetworkModel& model_;
    std::string text_;
};

// The views point into `line`. "101,,,," gives five fields, four of them empty; an empty line
// gives one.
std::vector<std::string_view> FieldsOfLine(std::string_view line)
{
    std::vector<std::string_view> fields;
    while (true) {
        const std::size_t comma = line.find(',');
        fields.push_back(Trim(line.substr(0, comma)));
        if (comma == std::string_view::npos)
            return fields;
        line.remove_prefix(comma + 1);
    }
}

// As somebody typed it by hand: "10.5g" is 10.5, and thousands may stand apart. What begins with no number is none.
double TypedValue(std::string_view field)
{
    // from_chars takes a leading minus but no plus.
    std::string text(TrimLeft(field, "+"));
    constexpr char unbroken = '\xA0'; // documents have it between thousands
    std::erase_if(text, [](char sign) { return sign == ' ' || sign == unbroken; });
    double value = NotSet;
    std::from_chars(text.data(), text.data() + text.size(), value);
    // The value is still NotSet when from_chars found no number or one out of range. "inf" and
    // "nan" do parse and become NotSet here, as does anything above NotSet.
    return std::isfinite(value) ? std::min(NotSet, value) : NotSet;
}

// Fixed points are read first: a network names many of them, and none becomes a computed point in between.
class Reader
{
public:
    // Every row has its line end: a number that lacks its last digits looks like any other.
    Reader(NetworkModel& model, std::string_view text, const ConflictQuestion& ask)
        : model_(model), text_(text.substr(0, text.rfind('\n') + 1)), ask_(ask)
    {
        // When the text ends in "102,10.5" without a line end, that row is not read but reported
        // here. A rest that is blank or a comment is no loss.
        const std::string_view last = Trim(text.substr(text_.size()));
        if (!last.empty() && !last.starts_with(';'))
            result_.loss = Format("Plik urywa się w wierszu, którego nie wczytano:\n%s"_pl, last);
    }

    // When the fixed points end early, the observations are not read at all. The result is moved
    // out, so a Reader serves for one call.
    NetworkImport Read()
    {
        ReadTerrainHeight();
        if (ReadSections<CONSTPNT_STC>(result_.fixedPoints))
            ReadObservations();
        return std::move(result_);
    }

private:
    struct Section
    {
        std::string_view name;
        bool hasErrors = false;
        bool isStart = false; // no row stood in it yet

        // "[KIERUNKI_B]" becomes the name "KIERUNKI" with `hasErrors` set.
        explicit Section(std::string_view line) : name(line.substr(1, line.size() - 2)), isStart(true)
        {
            hasErrors = name.ends_with(withErrors);
            if (hasErrors)
                name.remove_suffix(withErrors.size());
        }
    };

    // Calls use(section, line) for the rows of all sections until it returns false.
    template <typename Use>
    bool VisitRows(Use use) const
    {
        LineReader lines(text_);
        std::optional<Section> section;
        for (std::string_view line; lines.Next(line);) {
            line = Trim(line);
            if (line.starts_with(';'))
                continue;
            if (line.starts_with('[')) {
                // A head without its closing bracket ends the section before it, so the rows below
                // are skipped instead of going into the wrong list.
                section = line.size() > 1 && line.ends_with(']') ? std::optional<Section>(line) : std::nullopt;
                continue;
            }
            if (!section)
                continue;
            if (!line.empty() && !use(*section, line))
                return false;
            // Cleared after `use`, so that the first row still sees it set. An empty line clears
            // it too, which is how Writer marks a list that does not begin with a first row.
            // Comment lines do not come this far.
            section->isStart = false;
        }
        return true;
    }

    template <typename Row>
    bool ReadSections(std::size_t& count)
    {
        return VisitRows([&](const Section& section, std::string_view line) {
            return section.name != SectionOf<Row>() || TakeRow<Row>(section, line, count);
        });
    }

    // One height holds for the whole network: the one that is there already.
    void ReadTerrainHeight()
    {
        // Returns true throughout: a height that cannot be read counts as 0 and does not end the
        // reading.
        VisitRows([&](const Section& section, std::string_view line) {
            if (section.name == terrainSection && model_.TerrainHeight() == 0)
                model_.SetTerrainHeight(ParseReal(line).value_or(0));
            return true;
        });
    }

    void ReadObservations()
    {
        VisitRows([&](const Section& section, std::string_view line) {
            if (section.name == SectionOf<DIRECTIONDATA_STC>())
                return TakeRow<DIRECTIONDATA_STC>(section, line, result_.directions);
            if (section.name == SectionOf<SEQUENCEDATA_STC>())
                return TakeRow<SEQUENCEDATA_STC>(section, line, result_.traverses);
            if (section.name == SectionOf<ANGLEDATA_STC>())
                return TakeRow<ANGLEDATA_STC>(section, line, result_.angles);
            if (section.name == SectionOf<EDGEDATA_STC>())
                return TakeRow<EDGEDATA_STC>(section, line, result_.edges);
            return true;
        });
    }

    template <typename Row>
    bool TakeRow(const Section& section, std::string_view line, std::size_t& count)
    {
        if (!model_.Has(TableOf<Row>)) {
            ++result_.withoutList;
            return true;
        }
        // A row that tells too little is skipped and the reading goes on; it is Enter that can end
        // it.
        const std::optional<Row> row = ToRow<Row>(section, line);
        return !row || Enter(*row, count);
    }

    // Nothing for a row that does not tell what it is about. An angle without its right point is refused like a typed
    // one.
    template <typename Row>
    static std::optional<Row> ToRow(const Section& section, std::string_view line)
    {
        constexpr int mostNeeded = 2;
        std::vector<std::string_view> texts = FieldsOfLine(line);
        // Two fields or fewer are skipped like other incomplete rows. An empty third field goes on
        // to the model, whose number check refuses it.
        if (std::is_same_v<Row, ANGLEDATA_STC> && texts.size() <= mostNeeded)
            return {};
        // Padding a short line keeps `text` in range, since each field takes at most one entry.
        // Entries beyond the list of fields are ignored.
        texts.resize(std::max(texts.size(), FieldsOf<Row>().size()));
        auto text = texts.begin();
        int numbers = 0;
        Row row;
        for (const NetworkField<Row>& field : FieldsOf<Row>()) {
            // No entry is used up here, so the columns line up without errors: under "[KIERUNKI]"
            // the row "102,10.5,150.25" gives direction 10.5 and side 150.25.
            if (field.isError && !section.hasErrors)
                continue;
            if (field.IsNumber() && numbers++ < mostNeeded && text->empty())
                return {};
            if (field.IsText())
                row.*field.Text() = *text++;
            else
                row.*field.Value() = TypedValue(*text++);
        }
        if constexpr (isSight<Row>)
            row.isFirst = section.isStart;
        return row;
    }

    template <typename Row>
    bool Enter(const Row& row, std::size_t& count)
    {
        const NetworkChange change = EnterRow(model_, row, ask_);
        // Rows that were merged or kept do not raise the count.
        count += change.outcome == NetworkChange::Outcome::Added;
        if (change.outcome == NetworkChange::Outcome::Refused)
            result_.refusal = change.text;
        return change.IsDone();
    }

    NetworkModel& model_;
    std::string_view text_;
    const ConflictQuestion& ask_;
    NetworkImport result_;
};

} // namespace

// Rows passed over, a refusal and a loss do not count as content.
bool NetworkImport::IsEmpty() const
{
    return fixedPoints + directions + traverses + angles + edges + computedPoints == 0;
}

// A comma would split the number into two fields, a leading ";" would make its line a comment and
// a leading "[" a section head.
std::optional<std::string> FindUnwritableNumber(const NetworkModel& model)
{
    const auto find = [](const auto& points) -> std::optional<std::string> {
        for (const auto& point : points)
            if (point.number.find(',') != std::string::npos || point.number.starts_with(';') ||
                point.number.starts_with('['))
                return point.number;
        return {};
    };
    // Every number that an observation names is one of these.
    const auto fixed = find(model.FixedPoints());
    return fixed ? fixed : find(model.ComputedPoints());
}

std::string WriteNetworkData(const NetworkModel& model, std::string_view title)
{
    return Writer(model).Write(title);
}

std::string KeepNetworkSections(std::string_view text)
{
    const std::array sections{SectionOf<CONSTPNT_STC>(),  SectionOf<DIRECTIONDATA_STC>(), SectionOf<SEQUENCEDATA_STC>(),
                              SectionOf<ANGLEDATA_STC>(), SectionOf<EDGEDATA_STC>(),      terrainSection};
    std::string kept;
    bool isInside = false;
    LineReader lines(text);
    for (std::string_view line; lines.Next(line);) {
        const std::string_view head = Trim(line);
        // Compares beginnings, so "[KIERUNKI_B]" is kept as well as "[KIERUNKI]". Lines before the
        // first head are dropped.
        if (head.starts_with('['))
            isInside =
                std::ranges::any_of(sections, [&](std::string_view name) { return head.substr(1).starts_with(name); });
        if (isInside)
            (kept += line) += '\n';
    }
    return kept;
}

NetworkImport ReadNetworkData(NetworkModel& model, std::string_view text, const ConflictQuestion& ask)
{
    return Reader(model, text, ask).Read();
}

} // namespace qv
