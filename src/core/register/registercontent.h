// What a code register holds; shared by the files that implement it.
#pragma once

#include "core/register/catalogueindex.h"
#include "core/register/coderegister.h"
#include "core/register/presentation.h"
#include "core/register/symbolfile.h"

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

    std::vector<const CODESTC*> recentCodes;
    CodeTypes shownTypes = CodeTypes::FromBits(0xFF);

    CQvError ReadFiles(const std::filesystem::path& path, qv::OperationHost& host);
    void ShowDescriptions(CODESTC& code);
    void ApplyConfigurationLine(const std::string& line);
};
