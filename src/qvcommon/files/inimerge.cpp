/*
 * Builds the merged text in one pass: the model's preamble, the user's sections in their order,
 * then the model's sections that the user lacks. The rules' mode decides for each shared section
 * whether the user's body, the model's body or a mixture by keys is written. Names and keys are
 * compared without case. Lines are views into the two texts, which must stay unchanged until the
 * result is returned.
 */
#include "qvcommon/files/inimerge.h"

#include "qvcommon/files/linereader.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/trim.h"

#include <unordered_map>
#include <unordered_set>
#include <vector>

namespace qv {

namespace {

std::vector<IniLine> LinesOf(std::string_view text)
{
    std::vector<IniLine> lines;
    LineReader reader(text);
    for (std::string_view line; reader.Next(line);)
        lines.emplace_back(line);
    return lines;
}

// A line without "=" also counts as a key, with its whole text as the name.
bool HasKey(const IniLine& line)
{
    return !line.text.empty() && !line.IsComment();
}

class Merger
{
public:
    Merger(const IniText& own, const IniText& model, const IniMergeRules& rules)
        : own_(own), model_(model), rules_(rules)
    {
        // try_emplace keeps the first section of a name, so a repeated one in the model does not
        // take part in merging.
        for (const IniText::Section& section : model.Sections())
            modelSections_.try_emplace(model.Name(section), &section);
    }

    // Can be called once, since the result is moved out at the end.
    std::string Run()
    {
        for (const IniLine& line : LinesOf(model_.Preamble()))
            Put(line);
        std::unordered_set<std::string_view, HashNoCase, SameNoCase> ownNames;
        for (const IniText::Section& section : own_.Sections())
            MergeSection(section, ownNames.insert(own_.Name(section)).second);
        for (const IniText::Section& section : model_.Sections())
            if (!ownNames.contains(model_.Name(section)))
                AddSection(section);
        return std::move(result_);
    }

private:
    void Put(const IniLine& line) { result_.append(line.text).append("\n"); }

    // Only the first section of a name is read by programs. What a further one holds stays for the user to sort out.
    void MergeSection(const IniText::Section& section, bool isFirst)
    {
        const std::string_view name = own_.Name(section);
        const auto found = modelSections_.find(name);
        const bool isMerged = isFirst && found != modelSections_.end();
        // A section that is not merged gets KeepSections, so found is used below only when it
        // leads to a section. rules_.mode has no default and must be set.
        const IniMerge mode = isMerged ? rules_.mode(name) : IniMerge::KeepSections;
        result_.append(Trim(own_.Header(section))).append("\n");
        if (mode == IniMerge::Keys || mode == IniMerge::KeysNoEmpty) {
            MergeKeys(name, LinesOf(own_.Body(section)), LinesOf(model_.Body(*found->second)),
                      mode == IniMerge::KeysNoEmpty);
            return;
        }
        const bool keep = mode == IniMerge::KeepSections;
        for (const IniLine& line : LinesOf(keep ? own_.Body(section) : model_.Body(*found->second)))
            Put(line);
    }

    // With "a=1", "b=2" here and "; note", "a=5", "c=7" in the model, the result is "; note",
    // "a=5", "b=2", "c=7". Comments and blank lines of the user's section are not carried over.
    void MergeKeys(std::string_view section, const std::vector<IniLine>& own, const std::vector<IniLine>& model,
                   bool dropEmpty)
    {
        std::unordered_map<std::string_view, std::vector<const IniLine*>, HashNoCase, SameNoCase> modelKeys;
        for (const IniLine& line : model)
            if (line.IsComment())
                Put(line);
            else if (HasKey(line))
                modelKeys[line.key].push_back(&line);

        std::unordered_set<std::string_view, HashNoCase, SameNoCase> handled;
        // Writes the model's lines of a key together, at the first mention; handled stops a second
        // round. With dropEmpty, a user's "a=1" against the model's "a=" writes nothing, and the
        // key is gone.
        const auto putModelKey = [&](std::string_view key) {
            if (handled.insert(key).second)
                for (const IniLine* line : modelKeys[key])
                    if (!dropEmpty || !line->HasEmptyValue())
                        Put(*line);
        };
        for (const IniLine& line : own)
            if (HasKey(line)) {
                if (modelKeys.contains(line.key))
                    putModelKey(line.key);
                else if (!rules_.isDropped(section, line.key))
                    Put(line);
            }
        // Adds the keys that the user lacks; those already written are passed over.
        for (const IniLine& line : model)
            if (HasKey(line))
                putModelKey(line.key);
        // Blank lines were left out above, so the one that parts this section from the next is put
        // back.
        if (!model.empty() && model.back().text.empty())
            result_ += '\n';
    }

    void AddSection(const IniText::Section& section)
    {
        if (rules_.blankLineBeforeNewSections && !result_.empty() && !result_.ends_with("\n\n"))
            result_ += '\n';
        result_.append(Trim(model_.Header(section))).append("\n");
        // The mode is asked for new sections too, so it must have an answer for names that only
        // the model knows.
        const bool dropEmpty = rules_.mode(model_.Name(section)) == IniMerge::KeysNoEmpty;
        for (const IniLine& line : LinesOf(model_.Body(section)))
            if (!dropEmpty || line.IsComment() || !line.HasEmptyValue())
                Put(line);
    }

    const IniText& own_;
    const IniText& model_;
    const IniMergeRules& rules_;
    std::unordered_map<std::string_view, const IniText::Section*, HashNoCase, SameNoCase> modelSections_;
    std::string result_;
};

} // namespace

std::string MergeIniTexts(const IniText& own, const IniText& model, const IniMergeRules& rules)
{
    return Merger(own, model, rules).Run();
}

} // namespace qv
