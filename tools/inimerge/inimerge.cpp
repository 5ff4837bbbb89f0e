/*
 * Merges a model INI file into the user's own and writes the result over the user's file. Run
 * finds the options, reads both texts, refuses sections that merging by keys would tear apart, and
 * only then merges and writes, so each earlier failure leaves the file as it was. Merge leaves the
 * contents to qv::MergeIniTexts and afterwards puts the sections in order. Names of sections and
 * keys are compared without regard to case throughout. Many names are views into the two texts,
 * which therefore have to outlive them.
 */
#include "inimerge.h"

#include "qvcommon/files/linereader.h"
#include "qvcommon/files/textfile.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

#include <algorithm>
#include <unordered_set>

namespace fs = std::filesystem;
using qv::IniMerge;
using qv::IniText;

namespace inimerge {

namespace {

constexpr const char* usage = "inimerge - aktualizuje plik INI dla programu instalacyjnego\n"
                              "Parametry:\n"
                              "inimerge plik_ini plik_ini_wzorcowy /opcja\n"
                              "Opcje:\n"
                              "/s - zamieniaj całe sekcje\n"
                              "/a - dodawaj tylko nowe sekcje\n"
                              "/k - zamieniaj klucze wewnątrz sekcji\n"
                              "/u - zamieniaj klucze wewnątrz sekcji oraz usuwaj klucze o pustych wartościach\n"
                              "plik_opcji.opt - plik z opcjami dla poszczególnych sekcji postaci:\n"
                              "; Komentarz\n"
                              "/opcja_domyślna\n"
                              "/opcja1\n"
                              "[nazwa_sekcji_1]\n"
                              "[nazwa_sekcji_2]\n"
                              "...\n"
                              "/opcja2\n"
                              "[nazwa_sekcji_m]\n"
                              "[nazwa_sekcji_n]\n"
                              "..."_pl;

// A switch is tried first, anything else is taken for a path. A mistyped switch thus normally
// fails as a file that cannot be read, and Run answers with the usage.
std::optional<Options> FindOptions(const fs::path& argument)
{
    if (const std::optional<IniMerge> chosen = FindSwitch(argument.string()))
        return Options{*chosen, {}};
    std::string text;
    return qv::ReadTextFile(argument, text).IsError() ? std::nullopt : ReadOptions(text);
}

bool HasName(const std::vector<std::string_view>& names, std::string_view name)
{
    return std::ranges::any_of(names, [&](std::string_view other) { return qv::EqualNoCase(name, other); });
}

// Where a key comes back after others, its lines begin groups, and the others mean something in their group only.
bool HasGroups(std::string_view section)
{
    // For keys A, B, A the third line finds A known while `before` is B: groups. A, A, B is a
    // plain list, as the repeated key follows itself.
    std::unordered_set<std::string_view, qv::HashNoCase, qv::SameNoCase> known;
    std::string_view before;
    qv::LineReader lines(section);
    for (std::string_view text; lines.Next(text);) {
        const qv::IniLine line(text);
        // Skipped without touching `before`, so a comment between two equal keys does not make
        // groups of them.
        if (line.text.empty() || line.IsComment())
            continue;
        if (!known.insert(line.key).second && !qv::EqualNoCase(line.key, before))
            return true;
        before = line.key;
    }
    return false;
}

// A section that merging by keys would tear apart.
std::optional<std::string_view> FindTornSection(const IniText& own, const IniText& model, const Options& options)
{
    for (const IniText::Section& section : model.Sections()) {
        const std::string_view name = model.Name(section);
        const IniMerge mode = options.ModeOf(name);
        const bool isMergedByKeys = (mode == IniMerge::Keys || mode == IniMerge::KeysNoEmpty) &&
                                    std::ranges::any_of(own.Sections(), [&](const IniText::Section& there) {
                                        return qv::EqualNoCase(own.Name(there), name);
                                    });
        if (isMergedByKeys && HasGroups(model.Body(section)))
            return name;
    }
    return std::nullopt;
}

// Each name once, in the model's order. A section that only the user has goes behind its
// predecessor in the user's file: model A, C with own A, B, C gives A, B, C. If it opens the
// user's file, it comes before everything.
std::vector<std::string_view> OrderedNames(const IniText& own, const IniText& model)
{
    std::vector<std::string_view> names;
    for (const IniText::Section& section : model.Sections())
        if (!HasName(names, model.Name(section)))
            names.push_back(model.Name(section));
    std::string_view before;
    bool isFirst = true;
    for (const IniText::Section& section : own.Sections()) {
        const std::string_view name = own.Name(section);
        if (!HasName(names, name)) {
            // After the first round `before` is always among the names, found there or just
            // inserted, so several new sections in a row keep their order.
            const auto place = std::ranges::find_if(names, [&](auto other) { return qv::EqualNoCase(before, other); });
            names.insert(isFirst ? names.begin() : place == names.end() ? place : place + 1, name);
        }
        // Moves on for sections of the model as well, since a new one may stand behind any of
        // them.
        before = name;
        isFirst = false;
    }
    return names;
}

} // namespace

IniMerge Options::ModeOf(std::string_view section) const
{
    const auto found = sections.find(std::string(section));
    return found == sections.end() ? usual : found->second;
}

// The whole text has to match, in either case: "/S" is "/s", but "/s " is nothing.
std::optional<IniMerge> FindSwitch(std::string_view text)
{
    constexpr std::pair<std::string_view, IniMerge> switches[] = {
        {"/s", IniMerge::Sections},
        {"/a", IniMerge::KeepSections},
        {"/k", IniMerge::Keys},
        {"/u", IniMerge::KeysNoEmpty},
    };
    for (const auto& [name, mode] : switches)
        if (qv::EqualNoCase(name, text))
            return mode;
    return std::nullopt;
}

// The first switch is also the mode of all sections not listed. From "/k", "/s", "[A]" A is
// replaced whole and the others are merged by keys. A section before any switch makes the text
// invalid, as does a text without a switch; a section named twice keeps the later mode.
std::optional<Options> ReadOptions(std::string_view text)
{
    std::optional<Options> options;
    IniMerge current = IniMerge::Sections;
    qv::LineReader lines(text);
    for (std::string_view line; lines.Next(line);) {
        if (line.empty() || line.starts_with(';'))
            continue;
        if (line.starts_with('/')) {
            const std::optional<IniMerge> mode = FindSwitch(line);
            if (!mode)
                return std::nullopt;
            current = *mode;
            if (!options)
                options = Options{current, {}};
        } else if (options && line.starts_with('[')) {
            line.remove_prefix(1);
            // Takes off one character or none, so a missing bracket at the end is tolerated, and
            // so is a lone "[".
            line.remove_suffix(line.ends_with(']'));
            options->sections.insert_or_assign(std::string(line), current);
        } else
            return std::nullopt;
    }
    return options;
}

std::string Merge(const IniText& own, const IniText& model, const Options& options)
{
    // An empty model changes nothing, whatever the options say.
    if (model.Text().empty())
        return own.Text();
    const auto mode = [&](std::string_view section) { return options.ModeOf(section); };
    const IniText merged(qv::MergeIniTexts(own, model, {.mode = mode, .blankLineBeforeNewSections = true}));
    std::string result(merged.Preamble());
    // Sections of one name are gathered at one place, in the order they have in `merged`. Those
    // that the merge dropped simply match nothing.
    for (const std::string_view name : OrderedNames(own, model))
        for (const IniText::Section& section : merged.Sections())
            if (qv::EqualNoCase(merged.Name(section), name))
                result.append(merged.Header(section)).append(merged.Body(section));
    return result;
}

// Needs three arguments and ignores further ones. The options are checked before any INI file is
// read.
Outcome Run(const std::vector<fs::path>& arguments)
{
    const std::optional<Options> options = arguments.size() < 3 ? std::nullopt : FindOptions(arguments[2]);
    if (!options)
        return {ExitCode::WrongArguments, usage};
    std::string own, model;
    // Passed so that the status is returned rather than thrown. Only a path with nothing at it
    // counts as new; a link that leads nowhere does not.
    std::error_code unknown;
    // A file that is there but cannot be read holds the user's settings: it must not be taken for a new one.
    const bool isNew = fs::symlink_status(arguments[0], unknown).type() == fs::file_type::not_found;
    // For a new file `own` stays empty and the merge starts from nothing.
    if (qv::ReadTextFile(arguments[1], model).IsError() || (!isNew && qv::ReadTextFile(arguments[0], own).IsError()))
        return {ExitCode::NotRead, "Błąd odczytu pliku INI"_pl};
    // Must stay alive while `torn` is used, which points into the model's text.
    const IniText ownText(std::move(own)), modelText(std::move(model));
    if (const auto torn = FindTornSection(ownText, modelText, *options))
        return {ExitCode::HasGroups,
                qv::Format(
                    "Sekcja [%s] składa się z grup wierszy. Łączenie kluczami rozerwałoby je, więc nic nie zapisano.\n"
                    "Opcja /s bierze ją w całości z pliku wzorcowego, a /a pozostawia sekcję użytkownika."_pl,
                    *torn)};
    const std::string merged = Merge(ownText, modelText, *options);
    if (qv::WriteTextFile(arguments[0], merged).IsError())
        return {ExitCode::NotWritten, "Błąd zapisu pliku INI"_pl};
    return {};
}

} // namespace inimerge
