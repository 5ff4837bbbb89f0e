// Reads the catalogue keys of register files. What a line means depends on the lines before it, so the reader is
// a small state machine; lines that do not apply are passed over, as the format demands.
#pragma once

#include "core/operationhost.h"
#include "core/register/catalogue.h"
#include "core/register/registerfile.h"

#include <string>
#include <string_view>
#include <vector>

namespace qv {

class CatalogueReader
{
public:
    // The system's own file may only add whole tables to those of the job's file.
    enum class Origin
    {
        Job,
        System
    };

    CatalogueReader(Catalogue& catalogue, OperationHost& host) : catalogue_(catalogue), host_(host) {}

    CQvError Read(const RegisterFile& file, Origin origin);
    // Fills the lists of the relations; call it once, after the last file.
    void ResolveRelations();

private:
    struct PendingLists
    {
        std::vector<std::string> first;
        std::vector<std::string> second;
    };
    struct Handler
    {
        std::string_view key;
        CQvError (CatalogueReader::*read)(std::string_view value);
    };
    static const Handler* FindHandler(std::string_view key);

    CQvError ReadVersion(std::string_view value);
    CQvError ReadSystem(std::string_view value);
    CQvError ReadCategory(std::string_view value);
    CQvError ReadTable(std::string_view value);
    CQvError ReadNameFormat(std::string_view value);
    CQvError ReadColourFormat(std::string_view value);
    CQvError ReadAdditionalCode(std::string_view value);
    CQvError ReadField(std::string_view value);
    CQvError ReadFieldValue(std::string_view value);
    CQvError ReadCode(std::string_view value);
    CQvError ReadRelation(std::string_view value);
    CQvError ReadFirstObjects(std::string_view value);
    CQvError ReadSecondObjects(std::string_view value);
    CQvError ReadSkippedCode(std::string_view value);

    bool Applies(std::string_view value) const { return table_ && !skipping_ && !value.empty(); }
    std::string_view CodeFieldName() const { return catalogue_.version <= 3 ? "_code.n" : SystemField::Code; }
    void SelectCategory(std::string_view name, std::string_view description);
    void InsertTable(std::unique_ptr<TABLESTC> table);
    bool IsTaken(const CODESTC& code) const;
    CQvError CheckFlags(const CODESTC& code, std::uint32_t& flags);
    void AcceptCode(std::unique_ptr<CODESTC> code);

    Catalogue& catalogue_;
    OperationHost& host_;
    std::vector<PendingLists> pendingLists_; // one for each relation

    Origin origin_ = Origin::Job;
    CATEGORYSTC* category_ = nullptr;
    TABLESTC* table_ = nullptr;
    CODESTC* code_ = nullptr; // none: lines speak of the table
    bool skipping_ = false;
    bool codeFieldSeen_ = false;
    bool inRelation_ = false;
    CQvDescriptionFormat nameFormat_;
    CQvDescriptionFormat colourFormat_;
    std::size_t sharedField_ = 0; // the table's copy of the code's last field
};

} // namespace qv
