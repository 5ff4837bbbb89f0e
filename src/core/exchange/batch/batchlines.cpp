#include "core/exchange/batch/batchlines.h"

#include "core/coretext.h"
#include "core/database/objecttypes.h"
#include "core/exchange/batch/batchkeys.h"
#include "core/exchange/cutfile.h"
#include "core/exchange/fileerrors.h"
#include "qvcommon/files/linereader.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/trim.h"

#include <algorithm>

namespace qv {

namespace {

constexpr int unknownKey = 104, UnknownField = 105, WrongSeparator = 110, WrongObjectHeader = 112,
              WrongPointHeader = 113, WrongPersonHeader = 114, NoObjectHeader = 115, CodeNotFirst = 119;

// "#key=value"; the value is empty without a sign of equality.
struct HeaderLine
{
    std::string_view key, value;

    explicit HeaderLine(std::string_view line)
    {
        const std::size_t equals = std::min(line.find('='), line.size());
        key = Trim(line.substr(1, equals - 1));
        value = line.substr(std::min(equals + 1, line.size()));
    }

    // Older files write some keys without the first character.
    bool Is(std::string_view wanted) const { return EqualNoCase(key, wanted); }
    bool IsAlsoShort(std::string_view wanted) const { return Is(wanted) || Is(wanted.substr(1)); }
};

bool IsComment(std::string_view line)
{
    return line == "#" || line.starts_with("# ");
}

BatchColumns SplitColumns(std::string_view list)
{
    constexpr std::string_view dividers = ",;| \t";
    BatchColumns columns;
    while (!(list = TrimLeft(list, dividers)).empty()) {
        const std::size_t end = std::min(list.find_first_of(dividers), list.size());
        columns.push_back(list.substr(0, end));
        list.remove_prefix(end);
    }
    return columns;
}

// What kind of lines follow, when a file says so between its data.
enum class DataGroup
{
    Unsaid,
    Objects,
    Points,
    Ignored,
    Foreign
};

class BatchSplitter
{
public:
    BatchSplitter(std::string_view text, const CGCodeRegister& codes, BatchContent& content)
        : text_(text), lines_(text), codes_(codes), content_(content)
    {
    }

    CQvError Split()
    {
        StartPart();
        if (IsOfThisProgram(text_, "# "))
            expectedParts_ = 1; // until it says more
        for (std::string_view line; lines_.Next(line);) {
            line = TrimRight(line, " ");
            if (line.starts_with(batchkey::PartCount))
                expectedParts_ = LeadingInteger(line.substr(batchkey::PartCount.size()));
            if (line.empty())
                continue;
            const CQvError error = isInHeader_ ? TakeHeaderLine(line) : TakeDataLine(line);
            if (error.IsError())
                return InBatchLine(lines_.LineNumber(), error);
        }
        // Behind the end of a part stands the next one, though it may be empty.
        content_.isCut = std::ssize(content_.parts) <= expectedParts_;
        const bool mayLackLines =
            content_.isCut && current_ && CodeTypeToKind(current_->code->type) >= ObjectKind::Line;
        content_.isLastWhole = !current_ || (text_.ends_with('\n') && !mayLackLines);
        return {};
    }

private:
    BatchPart& Part() { return content_.parts.back(); }

    // Separator and tolerance stay as the last part had them.
    void StartPart()
    {
        BatchPart next;
        if (!content_.parts.empty()) {
            next.separator = Part().separator;
            next.tolerance = Part().tolerance;
        }
        content_.parts.push_back(std::move(next));
        isInHeader_ = true;
        hasPersons_ = false;
        group_ = DataGroup::Unsaid;
        current_ = nullptr;
    }

    // --- Header

    CQvError TakeHeaderLine(std::string_view line)
    {
        if (line.front() != '#') {
            if (!Part().category)
                return CQvError("Brak nagłówka obiektu!"_pl, {}, NoObjectHeader);
            isInHeader_ = false;
            return TakeDataLine(line);
        }
        if (IsComment(line))
            return {};
        const HeaderLine header(line);
        if (header.IsAlsoShort(batchkey::End)) {
            StartPart();
            return {};
        }
        if (header.Is(batchkey::Object)) {
            isInHeader_ = !Part().category;
            group_ = isInHeader_ ? DataGroup::Unsaid : DataGroup::Objects;
            return {};
        }
        if (header.IsAlsoShort(batchkey::Points))
            return TakePointColumns(header.value);
        if (header.IsAlsoShort(batchkey::Persons))
            return TakePersonColumns(header.value);
        if (header.IsAlsoShort(batchkey::Separator))
            return TakeSeparator(line, header.value);
        if (header.Is(batchkey::Tolerance)) {
            constexpr double largest = 1;
            Part().tolerance = std::clamp(LeadingReal(header.value), 0.0, largest);
            return {};
        }
        if (const CATEGORYSTC* category = codes_.GetCategory(header.key))
            return TakeObjectColumns(*category, header.value);
        if (header.key.starts_with('_') || header.IsAlsoShort(batchkey::Letters))
            return {};
        return CQvError(Format("Błędna lub nieznana nazwa grupy! ('#%s')"_pl, header.key), {}, unknownKey);
    }

    CQvError TakeSeparator(std::string_view line, std::string_view value)
    {
        constexpr std::string_view allowed = ";,|\t";
        if (value.empty() || allowed.find(value.front()) == std::string_view::npos)
            return CQvError(Format("Błędny separator! ('%s')\n"
                                   "Dopuszczalny jest przecinek, średnik, pionowa kreska lub tabulator."_pl,
                                   line),
                            {}, WrongSeparator);
        Part().separator = value.front();
        return {};
    }

    CQvError CheckFirstColumn(const BatchColumns& columns) const
    {
        const std::string_view first = columns.empty() ? std::string_view() : columns.front();
        return EqualNoCase(first, "_code.n") || EqualNoCase(first, SystemField::Code)
                   ? CQvError()
                   : CQvError(Format("Kod nie jest pierwszym polem! ('%s')"_pl, first), {}, CodeNotFirst);
    }

    CQvError TakePointColumns(std::string_view list)
    {
        if (!Part().pointColumns.empty())
            return CQvError("Powtórzony nagłówek punktów!"_pl, {}, WrongPointHeader);
        Part().pointColumns = SplitColumns(list);
        if (Part().pointColumns.size() < 2)
            return CQvError("Błędny nagłówek punktów!"_pl, {}, WrongPointHeader);
        return CheckFirstColumn(Part().pointColumns);
    }

    // The data of persons have no use here.
    CQvError TakePersonColumns(std::string_view list)
    {
        if (std::exchange(hasPersons_, true))
            return CQvError("Powtórzony nagłówek osób!"_pl, {}, WrongPersonHeader);
        const BatchColumns columns = SplitColumns(list);
        if (columns.size() < 2)
            return CQvError("Błędny nagłówek osób!"_pl, {}, WrongPersonHeader);
        return CheckFirstColumn(columns);
    }

    CQvError TakeObjectColumns(const CATEGORYSTC& category, std::string_view list)
    {
        if (Part().category)
            return CQvError("Powtórzony nagłówek obiektu!"_pl, {}, WrongObjectHeader);
        BatchColumns columns = SplitColumns(list);
        if (columns.empty())
            return CQvError("Błędny nagłówek obiektu!"_pl, {}, WrongObjectHeader);
        if (CQvError error = CheckFirstColumn(columns); error.IsError())
            return error;
        std::string unknown;
        for (const std::string_view column : columns)
            if (!IsColumnOf(category, column))
                unknown.append(unknown.empty() ? "'" : ",'").append(column) += '\'';
        if (!unknown.empty())
            content_.warnings.emplace_back(CQvError(Format("Błędna nazwa pola. (%s)"_pl, unknown), {}, UnknownField),
                                           lines_.LineNumber());
        Part().category = &category;
        Part().objectColumns = std::move(columns);
        return {};
    }

    bool IsColumnOf(const CATEGORYSTC& category, std::string_view column) const
    {
        const bool hasEnding = column.ends_with(".n") || column.ends_with(".d");
        return std::ranges::any_of(category.tables, [&](const TABLESTC* table) {
            if (codes_.GetTableFieldDef(column, table))
                return true;
            const FIELDDEFSTC* field =
                hasEnding ? codes_.GetTableFieldDef(column.substr(0, column.size() - 2), table) : nullptr;
            return field && field->type == FieldType::List;
        });
    }

    // --- Data

    CQvError TakeDataLine(std::string_view line)
    {
        if (line.front() == '#') {
            TakeGroupLine(HeaderLine(line));
            return {};
        }
        const std::string_view first = Trim(line.substr(0, line.find(Part().separator)), " ");
        const bool hasVertices = current_ && CodeTypeToKind(current_->code->type) >= ObjectKind::Line;
        if (hasVertices && (first.empty() || EqualNoCase(first, "_PKT"))) {
            current_->points.push_back({codes_.GetVertexPointCode(*current_->code), line});
            return {};
        }
        const CODESTC* code = codes_.FindCode(first);
        if (!code)
            return first.starts_with('_') ? CQvError() : WrongCode("Błędny lub nieznany kod ('%s')!"_pl, first);
        return TakeCodedLine(line, *code, hasVertices);
    }

    void TakeGroupLine(const HeaderLine& header)
    {
        if (header.IsAlsoShort(batchkey::End))
            StartPart();
        else if (header.Is(batchkey::Object))
            group_ = DataGroup::Objects;
        else if (header.Is(batchkey::Points))
            group_ = DataGroup::Points;
        else if (header.Is(batchkey::Persons) || header.Is("_OBIEKTY_POWIĄZANE"_pl))
            group_ = DataGroup::Ignored;
        else if (header.Is("_DOKUMENTY") || header.Is("_BAZY_SQL") || header.Is("_BAZY_SQL2") || header.Is("_OPISY") ||
                 header.Is("_PRYMITYWY"))
            group_ = DataGroup::Foreign;
    }

    CQvError TakeCodedLine(std::string_view line, const CODESTC& code, bool hasVertices)
    {
        const bool isPointCode = code.type == CodeType::Point || code.type == CodeType::Vertex;
        const bool isOfCategory = code.table && code.table->category == Part().category;
        // Points that a line stands on mostly have codes of the same category; their columns tell them apart.
        const bool isVertex = hasVertices && isPointCode && !Part().pointColumns.empty();
        if (group_ == DataGroup::Objects ||
            (group_ == DataGroup::Unsaid && isOfCategory && !isVertex && code.type != CodeType::Vertex)) {
            if (!isOfCategory)
                return WrongCode("Kod z innej grupy ('%s')!"_pl, code.name);
            current_ = &content_.objects.emplace_back();
            *current_ = {&Part(), &code, line, lines_.LineNumber(), {}};
            return {};
        }
        if (!current_ || group_ == DataGroup::Ignored || (group_ == DataGroup::Unsaid && code.type == CodeType::Info))
            return {};
        if (group_ == DataGroup::Foreign || !isPointCode)
            return WrongCode(group_ == DataGroup::Points ? "Nieoczekiwany kod ('%s')!"_pl
                                                         : "Nieprawidłowy kod ('%s')!"_pl,
                             code.name);
        current_->points.push_back({&code, line});
        return {};
    }

    static CQvError WrongCode(const char* pattern, std::string_view code)
    {
        return CQvError(Format(pattern, code), {}, ErrorUnknownCode);
    }

    std::string_view text_;
    LineReader lines_;
    const CGCodeRegister& codes_;
    BatchContent& content_;
    BatchObject* current_ = nullptr; // the last one, until its part ends
    DataGroup group_ = DataGroup::Unsaid;
    bool isInHeader_ = true;
    bool hasPersons_ = false;
    long long expectedParts_ = 0; // other programs do not say it, and may end their files in no way
};

} // namespace

BatchLine::BatchLine(std::string_view text, const BatchColumns& columns, char separator) : columns_(&columns)
{
    for (std::size_t start = 0; start <= text.size();) {
        const std::size_t end = std::min(text.find(separator, start), text.size());
        values_.push_back(Trim(text.substr(start, end - start), " "));
        start = end + 1;
    }
}

std::string_view BatchLine::operator[](std::string_view column) const
{
    for (std::size_t i = 0; i < columns_->size(); ++i)
        if (EqualNoCase((*columns_)[i], column))
            return At(i);
    return {};
}

BatchJob ReadBatchJobData(std::string_view text)
{
    BatchJob job;
    LineReader lines(text);
    for (std::string_view line; lines.Next(line);) {
        if (!line.starts_with("#_"))
            continue;
        const HeaderLine header(TrimRight(line, " "));
        for (const auto& [key, value] : {std::pair{batchkey::Ucs, &job.ucs},
                                         {batchkey::Scale, &job.scale},
                                         {batchkey::Unit, &job.unit},
                                         {batchkey::Precinct, &job.precinct},
                                         {batchkey::Sheet, &job.sheet},
                                         {batchkey::View, &job.view}})
            if (header.Is(key)) {
                *value = header.value;
                if (value == &job.ucs)
                    job.ucsLine = lines.LineNumber();
            }
    }
    return job;
}

CQvError SplitBatch(std::string_view text, const CGCodeRegister& codes, BatchContent& content)
{
    return BatchSplitter(text, codes, content).Split();
}

CQvError InBatchLine(std::size_t line, const CQvError& error)
{
    return error.IsCancelled() ? error
                               : CQvError(FormatInserts(CoreText(1317), line, error.GetMessage()),
                                          error.GetExplanation(), error.GetCode())
                                     .SetErrFileAndLine();
}

} // namespace qv
