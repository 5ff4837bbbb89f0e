// What a code register holds; shared by the files that implement it.
#pragma once

#include "core/register/catalogueindex.h"
#include "core/register/coderegister.h"
#include "core/register/presentation.h"
#include "core/register/symbolfile.h"

#include <map>
#include <mutex>

namespace qv {

// Definitions of what the set lacks, made when files name it.
template <typename Definition>
class UnknownDefinitions
{
public:
    const Definition* Find(std::string_view name) const
    {
        const std::lock_guard lock(guard_);
        const auto known = definitions_.find(name);
        return known == definitions_.end() ? nullptr : &known->second;
    }
    const Definition& Add(Definition definition)
    {
        const std::lock_guard lock(guard_);
        return definitions_.try_emplace(definition.name, std::move(definition)).first->second;
    }

private:
    mutable std::mutex guard_;
    std::map<std::string, Definition, std::less<>> definitions_;
};

// What the user chose in the catalogue. By name: another code set may use the number of a code for something else.
struct CatalogueChoices
{
    std::vector<std::string> recentCodes;
    CodeTypes shownTypes = CodeTypes::FromBits(0xFF);
};

} // namespace qv

struct CGCodeRegister::Content
{
    qv::Catalogue catalogue;
    qv::CatalogueIndex index;
    std::vector<CodeSettings> fileSettings; // as the register files give them, in the order of the codes

    std::vector<qv::RegisterFile> files; // the presentation lines point into them
    qv::PresentationLines presentationLines;
    int mapScale = 0;
    bool hasNameDescriptions = false;
    qv::LinePatterns patterns;
    qv::SymbolSet scaleSymbols;
    qv::SymbolSet symbolsOfOtherScales; // those that this one lacks
    qv::SymbolSet commonSymbols;

    std::filesystem::path registerFile;
    std::string configurationName = CGCodeRegister::CurrentJobConfiguration();
    int office = 0;
    std::string officeName; // counts without an office

    qv::UnknownDefinitions<FIELDDEFSTC> unknownFields;
    qv::UnknownDefinitions<RELATIONSTC> unknownRelations;

    qv::CatalogueChoices catalogueChoices;

    CQvError ReadFiles(const std::filesystem::path& path, qv::OperationHost& host);
    void ShowDescriptions(CODESTC& code);
    void ApplyConfigurationLine(const std::string& line);
};
