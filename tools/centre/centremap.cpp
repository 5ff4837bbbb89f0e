#include "centremap.h"

#include "qvcommon/text/codepage.h"

#include <algorithm>
#include <array>
#include <charconv>

namespace {

constexpr std::string_view deletedSection = "[CENTRE_DELETED]"; // readers of jobs pass over it
constexpr int originalVersion = 0x40;                           // in the head of an object

// Gives the text up to the sign and takes both away.
std::string_view Cut(std::string_view& text, char sign)
{
    const std::size_t end = std::min(text.find(sign), text.size());
    const std::string_view piece = text.substr(0, end);
    text.remove_prefix(std::min(end + 1, text.size()));
    return piece;
}

std::string_view CutLine(std::string_view& text)
{
    std::string_view line = Cut(text, '\n');
    if (line.ends_with('\r'))
        line.remove_suffix(1);
    return line;
}

// The rest of a long line may hold commas of its own.
std::array<std::string_view, 8> Fields(std::string_view line)
{
    std::array<std::string_view, 8> fields;
    for (std::string_view& field : fields)
        field = Cut(line, ',');
    return fields;
}

int Number(std::string_view text)
{
    int number = 0;
    std::from_chars(text.data(), text.data() + text.size(), number);
    return number;
}

std::string Joined(std::initializer_list<std::string_view> pieces)
{
    std::string text;
    for (const std::string_view piece : pieces)
        text += piece;
    return text;
}

bool IsPointLike(const std::string& type)
{
    return type == "1" || type == "4";
}

} // namespace

void CentreMap::TakeObjects(std::string_view text, std::map<std::string, Object>& objects,
                            std::set<Relation>& relations) const
{
    std::string name;
    Object* object = nullptr;
    while (!text.empty()) {
        const std::string_view line = CutLine(text);
        if (line.starts_with('['))
            return;
        if (line.starts_with("A,")) {
            const auto fields = Fields(line);
            name = fields[3];
            const bool isLive = (Number(fields[6]) & originalVersion) == 0;
            object = isLive ? &objects[name] : nullptr;
            if (object)
                *object = {std::string(fields[1]), std::string(fields[2]), {}};
        } else if (!object || line.empty() || line.starts_with("; ")) {
            continue;
        } else if (line.starts_with("C,_version_number=")) {
            object->version = std::max(1, Number(line.substr(line.find('=') + 1)));
        } else if (line.starts_with("C,_counter=")) {
            object->counter = Number(line.substr(line.find('=') + 1));
        } else if (const auto fields = Fields(line); line.starts_with("E,") && !fields[2].ends_with(".v")) {
            std::string first = name, second(fields[1]);
            if (fields[3] == "1")
                first.swap(second);
            relations.emplace(fields[2], std::move(first), std::move(second));
        } else {
            object->lines.emplace_back(line);
        }
    }
}

CentreMap CentreMap::FromText(std::string_view text)
{
    CentreMap map;
    std::string_view section;
    while (!text.empty() && section != "[OBIEKTY]") {
        const std::string_view line = CutLine(text);
        if (line.starts_with('['))
            section = line;
        else if (const std::size_t equals = line.find('='); section == "[OPCJE]" && equals != line.npos)
            map.options_[std::string(line.substr(0, equals))] = line.substr(equals + 1);
        else if (section == deletedSection && !line.empty())
            map.deleted_.emplace(line);
        if (section == "[KONFIGURACJE]" || section == "[SŁOWNIK ULIC]"_pl)
            map.otherSections_ += Joined({line, "\n"});
    }
    map.TakeObjects(text, map.objects_, map.relations_);
    for (const auto& [identifier, object] : map.objects_)
        map.counter_ = std::max(map.counter_, object.counter);
    for (auto& [identifier, object] : map.objects_)
        if (object.counter == 0)
            object.counter = ++map.counter_;
    return map;
}

// --- What the centre says

std::string CentreMap::PlaceOf(const std::string& point) const
{
    const auto found = objects_.find(point);
    if (found == objects_.end() || !IsPointLike(found->second.type))
        return {};
    const auto vertex =
        std::ranges::find_if(found->second.lines, [](const std::string& line) { return line.starts_with("B,"); });
    if (vertex == found->second.lines.end())
        return {};
    const auto fields = Fields(*vertex);
    return Joined({fields[2], ",", fields[3]});
}

// The lines of the relations, by object.
std::map<std::string, std::string> CentreMap::RelationTexts() const
{
    std::map<std::string, std::string> texts;
    for (const auto& [name, first, second] : relations_) {
        texts[first] += Joined({"E,", second, ",", name, ",0\n"});
        if (second != first)
            texts[second] += Joined({"E,", first, ",", name, ",1\n"});
    }
    return texts;
}

std::string CentreMap::ObjectText(const std::string& identifier, const std::string& relations) const
{
    const Object& object = objects_.at(identifier);
    std::string text = Joined({"A,", object.code, ",", object.type, ",", identifier, ",,,\n"});
    bool hasIdentifier = false;
    for (const std::string& line : object.lines) {
        hasIdentifier |= line.starts_with("C,_identifier=");
        const auto fields = Fields(line);
        const bool isVertex = line.starts_with("B,") && !IsPointLike(object.type);
        const std::string place = isVertex ? PlaceOf(std::string(fields[1])) : std::string();
        // A named vertex lies where its point lies now.
        text += place.empty() ? line : Joined({"B,", fields[1], ",", place, ",", fields[4], ",", fields[5]});
        text += '\n';
    }
    if (!hasIdentifier)
        text += Joined({"C,_identifier=", identifier, "\n"});
    text += Joined(
        {"C,_version_number=", std::to_string(object.version), "\nC,_counter=", std::to_string(object.counter), "\n"});
    return text + relations + "\n";
}

std::string CentreMap::Header(std::string_view date, bool isUpdate) const
{
    std::map<std::string, std::string> options = options_;
    options["AktualizacjaRóżnicowa"_pl] = isUpdate ? "1" : "0";
    options["DataEksportu"] = date;
    for (const char* ofSurveyor : {"DataAktualizacji", "DataZłożenia"_pl})
        options.erase(ofSurveyor);
    std::string text = "[OPCJE]\n";
    for (const auto& [key, value] : options)
        text += Joined({key, "=", value, "\n"});
    return text + "\n";
}

void CentreMap::Bind(std::string_view address, std::string_view job)
{
    options_["AdresDoAktualizacji"] = address;
    options_["NumerKERG"] = job;
    options_.try_emplace("KodMateriału"_pl, "1");
    options_["EtapKERG"] = "1";
    options_["StanKERG"] = "7";
    options_.try_emplace("DataEksportu", "2020-01-01 08:00:00");
    options_.try_emplace("PracaDlaODGiK", "Powiat wzorcowski"); // the demonstration centre
}

std::string CentreMap::JobText() const
{
    std::string text = Header(options_.at("DataEksportu"), false);
    constexpr const char* allRights = "=27\n";
    std::set<std::string> codes{"PKTZAL"};
    for (const auto& [identifier, object] : objects_)
        codes.insert(object.code);
    text += otherSections_ + "[KLASY]\n";
    for (const std::string& code : codes)
        text += Joined({"K=", code, allRights});
    text += Joined({"\n", deletedSection, "\n"});
    for (const std::string& identifier : deleted_)
        text += identifier + "\n";
    text += "\n[OBIEKTY]\n";
    std::map<std::string, std::string> relations = RelationTexts();
    for (const auto& [identifier, object] : objects_)
        text += ObjectText(identifier, relations[identifier]);
    return text;
}

CentreMap::Update CentreMap::DifferencesTo(std::string_view known) const
{
    std::map<std::string, std::string> versions;
    while (!known.empty()) {
        std::string_view line = CutLine(known);
        const std::string_view identifier = Cut(line, ',');
        if (!identifier.empty())
            versions[std::string(identifier)] = line;
    }
    Update update;
    for (const auto& [identifier, object] : objects_) {
        const auto found = versions.find(identifier);
        if (found == versions.end() ||
            found->second != Joined({std::to_string(object.version), ",", std::to_string(object.counter)}))
            update.objects.push_back(identifier);
    }
    for (const auto& [identifier, version] : versions)
        if (!objects_.contains(identifier))
            update.deleted.push_back(identifier);
    return update;
}

std::string CentreMap::Describe(const std::string& identifier) const
{
    const Object& object = objects_.at(identifier);
    return Joined({object.code, " ", identifier, ", version ", std::to_string(object.version)});
}

std::string CentreMap::UpdateText(const Update& update, std::string_view date) const
{
    std::string text = Header(date, true) + "[SKASOWANE]\n";
    for (const std::string& identifier : update.deleted)
        text += Joined({"I=", identifier, "\n"});
    text += "\n[OBIEKTY]\n";
    std::map<std::string, std::string> relations = RelationTexts();
    for (const std::string& identifier : update.objects)
        text += ObjectText(identifier, relations[identifier]);
    return text;
}

// --- What changes the map

void CentreMap::Renew(const std::string& identifier)
{
    Object& object = objects_.at(identifier);
    ++object.version;
    object.counter = ++counter_;
}

// Whatever stood on a deleted point keeps its shape.
void CentreMap::Erase(const std::string& identifier)
{
    if (const std::string place = PlaceOf(identifier); !place.empty())
        for (auto& [user, object] : objects_) {
            bool isUser = false;
            for (std::string& line : object.lines)
                if (const auto fields = Fields(line);
                    user != identifier && line.starts_with("B,") && fields[1] == identifier) {
                    line = Joined({"B,,", place, ",", fields[4], ",", fields[5]});
                    isUser = true;
                }
            if (isUser)
                Renew(user);
        }
    std::erase_if(relations_, [&](const Relation& relation) {
        return std::get<1>(relation) == identifier || std::get<2>(relation) == identifier;
    });
    objects_.erase(identifier);
    deleted_.insert(identifier);
}

void CentreMap::Accept(std::string_view package)
{
    constexpr std::string_view start = "[OBIEKTY]";
    package.remove_prefix(std::min(package.find(start), package.size()));
    CutLine(package);
    std::map<std::string, Object> handedIn;
    std::set<Relation> relations;
    TakeObjects(package, handedIn, relations);
    std::vector<std::string> removed;
    for (auto& [identifier, object] : handedIn) {
        if (deleted_.contains(identifier))
            continue;
        if (std::ranges::find(object.lines, "C,_status=0") != object.lines.end()) {
            removed.push_back(identifier);
            continue;
        }
        const auto stored = objects_.find(identifier);
        object.version = stored == objects_.end() ? 0 : stored->second.version;
        objects_[identifier] = object;
        Renew(identifier);
        std::erase_if(relations_, [&, name = identifier](const Relation& relation) {
            return std::get<1>(relation) == name || std::get<2>(relation) == name;
        });
    }
    for (const Relation& relation : relations)
        if (objects_.contains(std::get<1>(relation)) && objects_.contains(std::get<2>(relation)))
            relations_.insert(relation);
    for (const std::string& identifier : removed)
        if (objects_.contains(identifier))
            Erase(identifier);
}

bool CentreMap::SetValue(const std::string& identifier, std::string_view field, std::string_view value)
{
    const auto found = objects_.find(identifier);
    if (found == objects_.end())
        return false;
    const std::string start = Joined({"C,", field, "="});
    std::vector<std::string>& lines = found->second.lines;
    const auto line = std::ranges::find_if(lines, [&](const std::string& one) { return one.starts_with(start); });
    if (line == lines.end())
        lines.push_back(start + std::string(value));
    else
        *line = start + std::string(value);
    Renew(identifier);
    return true;
}

bool CentreMap::MovePoint(const std::string& identifier, double north, double east)
{
    const auto found = objects_.find(identifier);
    if (found == objects_.end() || !IsPointLike(found->second.type))
        return false;
    for (std::string& line : found->second.lines)
        if (line.starts_with("B,")) {
            const auto fields = Fields(line);
            char place[64];
            char* end = std::to_chars(place, std::end(place), std::stod(std::string(fields[2])) + north,
                                      std::chars_format::fixed, 3)
                            .ptr;
            *end++ = ',';
            end = std::to_chars(end, std::end(place), std::stod(std::string(fields[3])) + east,
                                std::chars_format::fixed, 3)
                      .ptr;
            line = Joined({"B,", fields[1], ",", std::string_view(place, end), ",", fields[4], ",", fields[5]});
            Renew(identifier);
            return true;
        }
    return false;
}

bool CentreMap::Delete(const std::string& identifier)
{
    if (!objects_.contains(identifier))
        return false;
    Erase(identifier);
    return true;
}
