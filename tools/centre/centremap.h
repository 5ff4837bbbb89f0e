// The map of a documentation centre for one survey job: every object with its version, and how it changes when the
// surveyor hands in a package or the centre edits something itself.
//
// The lines of an object are kept as they came. Only what concerns other objects, too, has a form of its own: the names
// of points in vertices, and relations.
#pragma once

#include <map>
#include <set>
#include <string>
#include <string_view>
#include <tuple>
#include <vector>

class CentreMap
{
public:
    // Objects without a version get the first one.
    static CentreMap FromText(std::string_view text);
    void Bind(std::string_view address, std::string_view job);
    // The whole map, as it is issued to the surveyor.
    std::string JobText() const;

    struct Update
    {
        std::vector<std::string> objects, deleted;
        bool IsEmpty() const { return objects.empty() && deleted.empty(); }
    };
    // What a job lacks that has these objects: a line "identifier,version,counter" for each.
    Update DifferencesTo(std::string_view known) const;
    std::string Describe(const std::string& identifier) const; // code, identifier, version
    std::string UpdateText(const Update& update, std::string_view date) const;

    // The objects of a package become the centre's newest state, save those that it has deleted since.
    void Accept(std::string_view package);

    // The centre's own edits. False: there is no such object, or nothing of that kind to change.
    bool SetValue(const std::string& identifier, std::string_view field, std::string_view value);
    bool MovePoint(const std::string& identifier, double north, double east);
    bool Delete(const std::string& identifier);

private:
    struct Object
    {
        std::string code, type;
        std::vector<std::string> lines; // without head, version and relations
        int version = 1, counter = 0;
    };
    using Relation = std::tuple<std::string, std::string, std::string>; // name, first object, second object

    void TakeObjects(std::string_view text, std::map<std::string, Object>& objects,
                     std::set<Relation>& relations) const;
    std::map<std::string, std::string> RelationTexts() const;
    std::string ObjectText(const std::string& identifier, const std::string& relations) const;
    std::string PlaceOf(const std::string& point) const; // "x,y"; empty for what is no point
    std::string Header(std::string_view date, bool isUpdate) const;
    void Renew(const std::string& identifier);
    void Erase(const std::string& identifier);

    std::map<std::string, std::string> options_; // of the file's first section
    std::string otherSections_;                  // of jobs, as they came
    std::map<std::string, Object> objects_;
    std::set<Relation> relations_;
    std::set<std::string> deleted_;
    int counter_ = 0;
};
