// The code register: the catalogue of the map standard that a job uses, with every lookup in it.
//
// A register is loaded whole or not at all. Its records keep their addresses as long as it lives, also when the
// map scale changes; the presentation of the codes is then replaced, so keep no pointers into that.
#pragma once

#include "core/register/codes.h"
#include "qvcommon/base/qverror.h"
#include "qvcommon/base/result.h"

#include <filesystem>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace qv {
class FileSet;
class OperationHost;
} // namespace qv

class CGCodeRegister
{
public:
    // What exchange files and dialogs name a field by.
    enum class FieldKey
    {
        Name,
        Label
    };
    enum class Side
    {
        First,
        Second,
        Either
    };

    struct LoadOptions
    {
        int officeIndex = 0;           // the documentation centre, 0 for none
        std::string configurationName; // visibility settings; empty: those of the job
        std::filesystem::path jobFile;
        std::string officeName = {}; // of a centre that has no index here
    };

    // The name of the settings that belong to the open job.
    static const char* CurrentJobConfiguration();

    CGCodeRegister(); // empty
    ~CGCodeRegister();
    CGCodeRegister(const CGCodeRegister&) = delete;
    CGCodeRegister& operator=(const CGCodeRegister&) = delete;

    // Questions about doubtful content go to the host. The presentation is empty until SetMapScale.
    static qv::Result<std::unique_ptr<CGCodeRegister>> Load(const std::filesystem::path& registerFile,
                                                            const LoadOptions& options, qv::OperationHost& host);

    // `scaleBit`: 1 = 1:250, 2 = 1:500, 4 = 1:1000, 8 = 1:2000, 16 = 1:5000, 32 = 1:10000; `nameHeight` in
    // millimetres of paper. On failure the old presentation stays.
    CQvError SetMapScale(int scaleBit, double nameHeight);
    int GetMapScale() const;

    const std::filesystem::path& GetRegisterFile() const;
    const std::string& GetSystemText() const;
    int GetVersion() const; // 1 to 9, 255 unknown
    int GetOffice() const;
    // Every centre has a name, also one that is not installed here and counts as none. Empty: the job names none.
    const std::string& GetOfficeName() const;
    void SetOffice(int officeIndex); // 0 keeps the name

    std::span<const std::unique_ptr<CODESTC>> GetCodes() const;
    std::span<const std::unique_ptr<TABLESTC>> GetTables() const; // the table of all groups stands last
    std::span<const std::unique_ptr<CATEGORYSTC>> GetCategories() const;

    // Names are compared without case; the first match counts. None is a null pointer.
    const CODESTC* GetCodeByNumber(int number, CodeRights required = {}) const;
    const CODESTC* GetCodeByName(std::string_view name, CodeRights required = {}) const;
    // As people and files write codes: by name, else by number. Some centres have names of digits.
    const CODESTC* FindCode(std::string_view written, CodeRights required = {}) const;
    const CODESTC* GetVertexPointCode() const;
    // Of plain vertices in lines and areas of the code: the usual one, unless they admit only another.
    const CODESTC* GetVertexPointCode(const CODESTC& user) const;
    const TABLESTC* GetTable(std::string_view name) const;
    std::vector<const TABLESTC*> GetTablesByIdentifier(std::string_view identifier) const;
    const CATEGORYSTC* GetCategory(std::string_view name) const;
    std::vector<const TABLESTC*> GetCategoryTables(std::string_view category) const;
    bool IsSkippedCode(std::string_view name) const;

    // The code's own fields first, then those of its table that all its codes carry.
    const FIELDDEFSTC* GetCodeFieldDef(std::string_view name, const CODESTC* code, FieldKey key = FieldKey::Name) const;
    const FIELDDEFSTC* GetTableFieldDef(std::string_view name, const TABLESTC* table,
                                        FieldKey key = FieldKey::Name) const;
    const CODEDESCSTC* GetCodeDescDef(std::string_view attribute, const CODESTC* code) const;

    const RELATIONSTC* GetRelation(std::string_view name) const;
    std::vector<const RELATIONSTC*> GetCodeRelations(const CODESTC& code, Side side) const; // by name
    bool IsRelationAllowed(const CODESTC& first, const CODESTC& second, const RELATIONSTC& relation) const;
    static bool CanHaveNilReason(const CODESTC& code, const RELATIONSTC& relation);

    // What files tell of objects beyond the set's knowledge stays with them, out of sight, until a newer set comes.
    // These stand for what the set lacks; no code has such a field, and any two objects may have such a relation, which
    // GetRelation finds from then on. Several threads may ask.
    const FIELDDEFSTC& GetUnknownField(std::string_view name) const;
    const RELATIONSTC& GetUnknownRelation(std::string_view name) const;

    const def_symbol* GetScaleSymbolDef(std::string_view name) const;
    const def_symbol* GetCommonSymbolDef(std::string_view name) const;
    const LINEPATTERNDEFSTC* GetLinePatternDef(std::string_view name) const;
    // True when a label of this scale shows the names of objects.
    bool HasNameDescriptions() const;
    // 0 none, 1 heat conduits by axes, 2 by conduits.
    int GetHeatPipeMode() const;

    // What the user may change of a code; null for a code of another register.
    CodeSettings* GetSettings(const CODESTC* code);
    // Shows or hides the labels of a code as its settings say.
    void ApplyDescriptionVisibility(const CODESTC* code);
    void ResetCodeRights(bool grant);

    // What the user chose lately, the last choice first.
    std::vector<const CODESTC*> GetRecentCodes() const;
    void AddRecentCode(const CODESTC& code);
    // The types of codes that the user wants to see when there is a free choice.
    CodeTypes GetShownTypes() const;
    void SetShownTypes(CodeTypes types);
    // Both belong to the user: whichever register takes the place of another one goes on with them.
    void KeepCatalogueChoices(const CGCodeRegister& former);

    // Where settings are kept; empty for those of a job that has no file yet.
    static std::filesystem::path GetConfigFileName(std::string_view name, const std::filesystem::path& jobFile);
    const std::string& GetConfigurationName() const;
    // False when there are no such settings.
    bool LoadVisibilityConfig(std::string_view name, const std::filesystem::path& jobFile);
    CQvError SaveVisibilityConfig(std::string_view name, const std::filesystem::path& jobFile) const;
    CQvError RestoreNameFormats();
    // Whether another code set lies in the folder, or a part of one.
    bool WouldReplaceFiles(const std::filesystem::path& folder) const;
    // Whether this very code set lies in the folder.
    bool HasCopyIn(const std::filesystem::path& folder) const;
    // All files or none. `adopt`: the register is that of the folder from now on.
    CQvError CopyRegisterFiles(const std::filesystem::path& folder, bool adopt);
    // The same in two steps, for copies that wait for another file.
    CQvError PrepareCopies(qv::FileSet& copies) const;
    void AdoptCopies(const std::filesystem::path& folder);

private:
    struct Content;
    std::unique_ptr<Content> content_;
};
