/*
 * Reads the text of a query from left to right into a QUERYSTC. Run checks SELECT, skips to FROM,
 * reads the group and hands over to ReadClauses, which loops over the conditions and then reads
 * the sort list. The readers share one position and one error. A reader of conditions returns
 * false both at the end and on failure, so error_ is what tells the two apart. Fields can be
 * looked up once the group is known, which fixes the order of the steps.
 */
#include "core/attributes/nilreasons.h"
#include "core/coretext.h"
#include "core/register/coderegister.h"
#include "core/selection/query.h"
#include "core/selection/querywords.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/polish.h"

#include <algorithm>

namespace {

constexpr std::string_view blanks = " \t\n\r";
// These end a field name, so KIND='01' needs no blanks.
constexpr std::string_view operatorSigns = "=><!";
constexpr std::size_t longestValue = 4000;

enum Code
{
    WrongGroup = 104,
    WrongField = 105,
    WrongComparison = 106,
    WrongConnector = 108,
    WrongClause = 109
};

enum Text
{
    ClauseText = 9311,
    NoFromText = 9312,
    GroupText = 9313,
    FieldText = 9314,
    ComparisonText = 9315,
    ConnectorText = 9316,
    OrderText = 9317
};

class Parser
{
public:
    Parser(const CGCodeRegister& codes, std::string_view text) : codes_(codes), text_(text) {}

    qv::Result<QUERYSTC> Run()
    {
        const std::string_view clause = TakeWord();
        if (!Is(clause, "SELECT"))
            Fail(ClauseText, WrongClause, clause);
        else if (!SkipToGroup())
            Fail(NoFromText, WrongClause);
        else if (ReadGroup())
            ReadClauses();
        // Looked at once, after the reading: a failure stops the readers, so the first error is
        // still there.
        if (error_.IsError())
            return error_.SetErrFileAndLine();
        return std::move(query_);
    }

private:
    static bool Is(std::string_view word, std::string_view keyword) { return qv::EqualNoCase(word, keyword); }

    // Returns false, so that a reader can write "found || Fail(...)" and pass the failure on.
    bool Fail(Text text, Code code, std::string_view word = {})
    {
        error_ = CQvError(qv::FormatInserts(qv::CoreText(text), word), {}, code);
        return false;
    }

    bool AtEnd() const { return position_ >= text_.size(); }
    void SkipBlanks(std::string_view more = {})
    {
        while (!AtEnd() && (blanks.find(text_[position_]) != blanks.npos || more.find(text_[position_]) != more.npos))
            ++position_;
    }
    // Up to a blank or one of the characters `ends`.
    std::string_view TakeWord(std::string_view ends = {}, std::string_view skipped = {})
    {
        // The character that ends a word is not consumed. If one stands right here the word is
        // empty and the position stays, so a caller that loops must name it in `skipped` as well.
        SkipBlanks(skipped);
        const std::size_t start = position_;
        while (!AtEnd() && blanks.find(text_[position_]) == blanks.npos && ends.find(text_[position_]) == ends.npos)
            ++position_;
        return text_.substr(start, position_ - start);
    }

    // What is selected does not matter: always the objects.
    bool SkipToGroup()
    {
        // Words are split at blanks alone, so FROM has to stand by itself: FROM"Budynki" would be
        // taken as one word and passed over.
        while (!AtEnd())
            if (Is(TakeWord(), "FROM"))
                return true;
        return false;
    }

    bool ReadGroup()
    {
        SkipBlanks();
        // In quotes the name may contain blanks.
        const std::string name = !AtEnd() && text_[position_] == '"' ? TakeQuoted(false) : std::string(TakeWord());
        // A table wins over a category of the same name. With a category the table of all groups
        // is set too, because FindField needs a table to look in.
        query_.table = codes_.GetTable(name);
        if (!query_.table) {
            query_.category = codes_.GetCategory(name);
            if (query_.category)
                query_.table = AllGroups();
        }
        return query_.table || Fail(GroupText, WrongGroup, name);
    }

    // Relies on the order of the register: its last table is the one of all groups.
    const TABLESTC* AllGroups() const { return codes_.GetTables().back().get(); }

    // Every object has a name and a type, which stand in no table of their own.
    const FIELDDEFSTC* FindField(std::string_view name) const
    {
        const FIELDDEFSTC* field = codes_.GetTableFieldDef(name, query_.table);
        // These names are compared with their letter case, unlike the keywords.
        const bool isGeneral = name == SystemField::Name || name == SystemField::ObjectType;
        return field || !isGeneral ? field : codes_.GetTableFieldDef(name, AllGroups());
    }

    void ReadClauses()
    {
        const std::string_view word = TakeWord(operatorSigns);
        bool isSorted = Is(word, "ORDER");
        if (Is(word, "WHERE"))
            while (!isSorted && ReadCondition(isSorted)) {
            }
        // A text that ends in "AND " leaves a connector with nothing behind it. The last condition
        // must carry None, where the evaluation stops.
        if (!query_.conditions.empty())
            query_.conditions.back().connector = QueryConnector::None;
        if (isSorted && !error_.IsError())
            ReadSorting();
    }

    // False after the last condition; `isSorted` when the sort list follows it.
    bool ReadCondition(bool& isSorted)
    {
        const std::string_view name = TakeWord(operatorSigns);
        if (name.empty() && AtEnd())
            return false;
        QUERYCONDSTC condition;
        condition.field = FindField(name);
        if (Is(name, "ORDER")) {
            // A field may itself be called ORDER. Then the next word decides: BY starts the sort
            // list, anything else, such as "=", makes it a condition. The position is put back
            // either way, as ReadSorting reads BY itself and ReadComparison the sign.
            const std::size_t behind = position_;
            isSorted = !condition.field || Is(TakeWord(), "BY");
            position_ = behind;
            if (isSorted)
                return false;
        }
        return (condition.field || Fail(FieldText, WrongField, name)) && ReadComparison(condition) &&
               ReadConnector(std::move(condition), isSorted);
    }

    bool ReadComparison(QUERYCONDSTC& condition)
    {
        // Ends at a single quote or digit, so >=5 and LIKE'1%' are read without blanks. A double
        // quote or a minus sign needs a blank before it.
        const std::string_view sign = TakeWord("'0123456789");
        const auto* const known =
            std::ranges::find_if(qv::QueryComparisons, [&](const auto& entry) { return Is(sign, entry.sign); });
        if (known == std::end(qv::QueryComparisons))
            return Fail(ComparisonText, WrongComparison, sign);
        condition.comparison = known->comparison;

        SkipBlanks();
        const bool isQuoted = !AtEnd() && (text_[position_] == '\'' || text_[position_] == '"');
        condition.value = isQuoted ? TakeQuoted(true) : std::string(TakeWord());
        // Other fields keep such a text as an ordinary value.
        if (condition.field->flags.Has(FieldFlag::NilReasons))
            condition.nilReason = NilReasonFromText(condition.value);
        // A condition asks for a value or for a reason, not both: with a reason the value is
        // emptied, otherwise it is cut to 4000 characters.
        condition.value.resize(condition.nilReason == NILREASON::None ? std::min(condition.value.size(), longestValue)
                                                                      : 0);
        return true;
    }

    bool ReadConnector(QUERYCONDSTC condition, bool& isSorted)
    {
        const std::string_view word = TakeWord();
        const bool isLast = AtEnd(); // a last word is never read as a connector
        isSorted = !isLast && Is(word, "ORDER");
        if (!isLast && Is(word, "AND"))
            condition.connector = QueryConnector::And;
        else if (!isLast && Is(word, "OR"))
            condition.connector = QueryConnector::Or;
        else if (!isLast && !isSorted)
            return Fail(ConnectorText, WrongConnector, word);
        // The condition is kept even if it is the last one; only a wrong connector drops it,
        // together with the query.
        query_.conditions.push_back(std::move(condition));
        return !isLast && !isSorted;
    }

    void ReadSorting()
    {
        if (!Is(TakeWord(","), "BY")) {
            Fail(OrderText, WrongClause);
            return;
        }
        for (;;) {
            // Commas are skipped like blanks and also end a word, so "_number,KIND DESC" gives
            // _number, KIND and DESC.
            const std::string_view name = TakeWord(",", ",");
            // ASC or DESC ends the list and holds for all its fields: in "_number,KIND DESC" both
            // are sorted downwards. Whatever follows is not read.
            if (name.empty() || Is(name, "ASC"))
                return;
            if (Is(name, "DESC")) {
                query_.descending = true;
                return;
            }
            const FIELDDEFSTC* field = FindField(name);
            if (!field) {
                Fail(FieldText, WrongField, name);
                return;
            }
            query_.sortFields.push_back(field);
        }
    }

    // A missing closing quote ends the value with the text. Within values a doubled quote stands for one.
    std::string TakeQuoted(bool isValue)
    {
        // The caller has seen the quote at this position; whichever sign it is must also close the
        // text.
        const char quote = text_[position_++];
        std::string taken;
        for (; !AtEnd(); ++position_) {
            if (text_[position_] == quote) {
                // 'it''s' gives it's: at the first inner quote the next character is a quote too,
                // so one is stepped over and the other is taken. The last quote has no twin and
                // ends the value, with the position already behind it.
                const bool isDoubled = isValue && position_ + 1 < text_.size() && text_[position_ + 1] == quote;
                ++position_;
                if (!isDoubled)
                    break;
            }
            taken += text_[position_];
        }
        return taken;
    }

    const CGCodeRegister& codes_;
    // The words taken are views into this text, which must stay alive while the parser runs.
    std::string_view text_;
    std::size_t position_ = 0;
    QUERYSTC query_;
    CQvError error_;
};

} // namespace

qv::Result<QUERYSTC> ExecuteSelect(const CGCodeRegister& codeRegister, std::string_view text)
{
    return Parser(codeRegister, text).Run();
}
