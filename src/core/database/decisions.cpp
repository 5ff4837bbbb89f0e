#include "core/database/decisions.h"

#include "core/database/exportrounding.h"
#include "core/database/gdatabase.h"
#include "qvcommon/files/crc32.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/polish.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

constexpr std::string_view codePart = "/kod", statusPart = "/status", shapePart = "/geometria", labelPart = "/opisy",
                           tiePart = "/relacja ";

// In centimetres.
std::string PlaceText(const CQvPoint2& place)
{
    return qv::Format("%.0lf %.0lf", std::round(place.x * 100), std::round(place.y * 100));
}

// The same for the job's own place and for the one that a file of others gives back.
std::string PlaceInFiles(const CGDatabase& database, const CQvPoint2& place)
{
    const auto round = [&database](double coordinate) {
        const bool isWhole = database.GetSettings().fullPrecision;
        return qv::RoundAsInFiles(qv::RoundCoordForExport(database, coordinate, isWhole), 2);
    };
    return PlaceText({round(place.x), round(place.y)});
}

std::string ShapeText(const CGDatabase& database, const MapObject& object)
{
    std::string text = object.Kind() == ObjectKind::Point ? PlaceInFiles(database, object.position) : std::string();
    for (const PartList<VERTSTC> list : {object.Parts().visible, object.Parts().primary}) {
        text += '|';
        for (const VERTSTC& vertex : list)
            if (const MapObject* point = database.GetVertexPoint(vertex))
                text += (point->IsVertexPoint() ? PlaceInFiles(database, point->position)
                                                : std::string(point->ValueOf(SystemField::Identifier))) +
                        ',';
    }
    return text;
}

std::string LabelText(const MapObject& object)
{
    std::vector<std::string> places;
    for (const DESCPLACESTC& place : object.Parts().descriptionPlacements)
        places.push_back(qv::Format("%s %s %s %i %s,", place.scaleName.View(), place.secondName.View(),
                                    place.key.View(), place.number, PlaceText(place.position)));
    std::ranges::sort(places);
    std::string text;
    for (const std::string& place : places)
        text += place;
    return text;
}

std::string TieName(const RELATIONSTC& relation, const MapObject& other)
{
    return std::string(tiePart) + relation.name + " " + std::string(other.ValueOf(SystemField::Identifier));
}

bool TellsOfVersion(const FIELDDEFSTC& field)
{
    static constexpr std::array fields = {SystemField::Identifier, SystemField::ModificationDate,
                                          SystemField::CreationDate, SystemField::Counter, SystemField::VersionNumber};
    return std::ranges::any_of(fields, [&](std::string_view name) { return qv::EqualNoCase(field.name, name); });
}

std::string LineOf(std::string_view identifier, std::string_view part, std::string_view text)
{
    CCRC32 sum;
    sum.StartCRC32();
    sum.CalculateCRC32(text);
    return qv::Format("%s %s %x", identifier, part, sum.StopCRC32());
}

std::string_view TextOf(const qv::ObjectTexts& texts, const std::string& part)
{
    const auto found = texts.find(part);
    return found == texts.end() ? std::string_view() : std::string_view(found->second);
}

// Of a line "identifier part checksum".
std::string PartOf(std::string_view line)
{
    const std::size_t start = line.find(' ') + 1, end = line.rfind(' ');
    return std::string(start < end ? line.substr(start, end - start) : std::string_view());
}

std::vector<std::string> PartsDecidedOn(const std::set<std::string>& decisions, std::string_view identifier)
{
    std::vector<std::string> parts;
    const std::string start = std::string(identifier) + " ";
    for (auto line = decisions.lower_bound(start); line != decisions.end() && line->starts_with(start); ++line)
        parts.push_back(PartOf(*line));
    return parts;
}

// `visit` gets the line, the object, and whether the object says what the line does. The set has those of one object
// one after another.
template <typename Visit>
void ForEachDecidedPart(const CGDatabase& database, const std::set<std::string>& decisions, Visit visit)
{
    const MapObject* object = nullptr;
    qv::ObjectTexts texts;
    for (const std::string& line : decisions) {
        const std::string_view identifier = std::string_view(line).substr(0, line.find(' '));
        const MapObject* there = database.FindByIdentifier(identifier);
        if (!there)
            continue;
        if (there != object)
            texts = qv::DescribeParts(database, *(object = there));
        const std::string part = PartOf(line);
        visit(line, *there, line == LineOf(identifier, part, TextOf(texts, part)));
    }
}

std::string NameOf(const MapObject& version)
{
    return qv::Format("%s %s", version.ValueOf(SystemField::ModificationDate),
                      version.ValueOf(SystemField::Identifier));
}

void CopyPart(MapObject& to, const MapObject& from, std::string_view part)
{
    if (part == codePart)
        to.code = from.code;
    else if (part == statusPart)
        to.active = from.active;
    else if (part == shapePart) {
        to.position = from.position;
        if (to.Kind() >= ObjectKind::Line && from.Kind() == to.Kind()) {
            to.EditParts().visible = from.Parts().visible;
            to.EditParts().primary = from.Parts().primary;
        }
    } else if (part == labelPart) {
        to.EditParts().descriptionPlacements = from.Parts().descriptionPlacements;
    } else if (!part.starts_with(tiePart)) {
        const auto isOfPart = [&](const ATTRVALSTC& value) { return value.field->name == part; };
        std::vector<ATTRVALSTC>& values = to.EditParts().attributes;
        std::erase_if(values, isOfPart);
        for (const ATTRVALSTC& value : from.Parts().attributes)
            if (isOfPart(value))
                values.push_back(value);
    }
}

} // namespace

qv::ObjectTexts qv::DescribeParts(const CGDatabase& database, const MapObject& object)
{
    ObjectTexts texts{{std::string(codePart), object.code->name},
                      {std::string(statusPart), object.active ? "1" : "0"},
                      {std::string(shapePart), ShapeText(database, object)},
                      {std::string(labelPart), LabelText(object)}};
    for (const ATTRVALSTC& value : object.Parts().attributes)
        if (!TellsOfVersion(*value.field))
            texts[value.field->name] += Format("%i=%s\n", value.occurrence, value.value.View());
    for (const OBJRELSTC& tie : object.Parts().relations)
        if (const MapObject* other = database.GetLiveObject(tie.other))
            texts[TieName(*tie.relation, *other)] = "1";
    return texts;
}

void qv::GiveUp(JobData& job, std::string_view identifier, const ObjectTexts& given, const ObjectTexts& before,
                const ObjectTexts& now)
{
    for (const ObjectTexts* texts : {&given, &now})
        for (const auto& [part, unused] : *texts)
            if (const std::string_view text = TextOf(given, part);
                text != TextOf(now, part) && text != TextOf(before, part))
                job.decisions.insert(LineOf(identifier, part, text));
}

std::vector<std::string> qv::FindTakenBack(const CGDatabase& database, const MapObject& before,
                                           const MapObject& original, const MapObject& now)
{
    const ObjectTexts given = DescribeParts(database, before), known = DescribeParts(database, original),
                      own = DescribeParts(database, now);
    std::vector<std::string> lines;
    const auto compare = [&](const std::string& part) {
        const std::string_view text = TextOf(given, part), back = TextOf(own, part);
        if (text != back && back == TextOf(known, part) && part != labelPart && !part.starts_with(tiePart))
            lines.push_back(LineOf(now.ValueOf(SystemField::Identifier), part, text));
    };
    for (const auto& [part, unused] : given)
        compare(part);
    for (const auto& [part, unused] : own)
        if (!given.contains(part))
            compare(part);
    return lines;
}

bool qv::CountGivenUpAsCommon(const CGDatabase& database, MapObject& common, const MapObject& ours,
                              const MapObject& theirs)
{
    const std::string_view identifier = theirs.ValueOf(SystemField::Identifier);
    const std::vector<std::string> parts = PartsDecidedOn(database.GetJob().decisions, identifier);
    if (parts.empty())
        return false;
    bool isAny = false;
    const ObjectTexts own = DescribeParts(database, ours), other = DescribeParts(database, theirs);
    for (const std::string& part : parts)
        if (const std::string_view text = TextOf(other, part);
            text != TextOf(own, part) && database.GetJob().decisions.contains(LineOf(identifier, part, text))) {
            CopyPart(common, theirs, part);
            isAny |= !part.starts_with(tiePart);
        }
    return isAny;
}

std::set<std::string> qv::CollectGivenUp(const CGDatabase& database)
{
    std::set<std::string> lines;
    ForEachDecidedPart(database, database.GetJob().decisions,
                       [&](const std::string& line, const MapObject&, bool hasIt) {
                           if (!hasIt)
                               lines.insert(line);
                       });
    return lines;
}

std::vector<OBJHANDLE> qv::FindWhatOthersGaveUp(const CGDatabase& database, const std::set<std::string>& decisions)
{
    std::vector<OBJHANDLE> objects;
    ForEachDecidedPart(database, decisions, [&](const std::string& line, const MapObject& object, bool hasIt) {
        // The surveyor may have gone on with that shape, unless he only arranged labels.
        using enum ObjectFlag;
        const bool hasOwnData = object.original && object.flags.HasAny(Changed | ChangedExported | Accepted);
        const bool mayHaveIt = hasIt || (hasOwnData && PartOf(line) == shapePart);
        if (mayHaveIt && (objects.empty() || objects.back() != object.handle))
            objects.push_back(object.handle);
    });
    return objects;
}

bool qv::HasGivenUpShape(const JobData& job, const MapObject& object)
{
    const std::string start = Format("%s %s ", object.ValueOf(SystemField::Identifier), shapePart);
    const auto line = job.decisions.lower_bound(start);
    return line != job.decisions.end() && line->starts_with(start);
}

bool qv::IsTieGivenUp(const CGDatabase& database, const MapObject& object, const OBJRELSTC& tie, bool isTied)
{
    const MapObject& other = *database.GetLiveObject(tie.other);
    const auto isDecided = [&](const MapObject& one, const MapObject& partner) {
        return database.GetJob().decisions.contains(
            LineOf(one.ValueOf(SystemField::Identifier), TieName(*tie.relation, partner), isTied ? "1" : ""));
    };
    return isDecided(object, other) || isDecided(other, object); // he may have worked on either
}

void qv::DecideOn(JobData& job, const MapObject& version)
{
    if (!version.ValueOf(SystemField::ModificationDate).empty()) // else the next one may be another
        job.decisions.insert(NameOf(version));
}

bool qv::IsDecided(const JobData& job, const MapObject& version)
{
    return job.decisions.contains(NameOf(version));
}
