/*
 * Counts the values and relations that the code set does not know and words them for the user. The
 * counts are keyed by the finished phrase, so equal phrases from many objects add up and the lines
 * come out sorted. Separately, UnknownAtCentre walks the job once when it is built and remembers
 * which unknown fields and relations occur in objects that the centre has in the same state.
 */
#include "core/exchange/unknowndata.h"

#include "core/database/exportmarks.h"
#include "core/database/unknownvalues.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

void qv::CountUnknown(UnknownCounts& counts, const MapObject& object)
{
    const PartsView parts = object.Parts();
    // A description is passed over when the value with the same stem and occurrence stands beside
    // it; one without such a value is counted itself.
    const auto isCountedWithValue = [&](const ATTRVALSTC& entry) {
        const UnknownName name(entry.field->name);
        return name.ending == DescriptionEnding &&
               FindEntry(parts.attributes, std::string(name.stem).append(ValueEnding), entry.occurrence);
    };
    for (const ATTRVALSTC& entry : parts.attributes)
        if (entry.field->isUnknown && !entry.value.IsEmpty() && !isCountedWithValue(entry))
            ++counts[Format("pola '%s' kodu %s"_pl, UnknownName(entry.field->name).stem, object.code->name)];
    for (const OBJRELSTC& entry : parts.relations)
        if (entry.relation->isUnknown)
            CountUnknownRelation(counts, entry.relation->name);
    // A reason need not belong to a relation, hence the check for null. It adds to the same count
    // as the relation's own entries.
    for (const NILREASONSTC& entry : parts.nilReasons)
        if (entry.relation && entry.relation->isUnknown)
            CountUnknownRelation(counts, entry.relation->name);
}

void qv::CountUnknownRelation(UnknownCounts& counts, std::string_view relation)
{
    ++counts[Format("relacji '%s'"_pl, relation)];
}

void qv::AddCounts(UnknownCounts& counts, const UnknownCounts& further)
{
    for (const auto& [what, count] : further)
        counts[what] += count;
}

std::vector<std::string> qv::DescribeUnknown(const UnknownCounts& counts)
{
    std::vector<std::string> lines;
    for (const auto& [what, count] : counts)
        lines.push_back(Format("Zestaw kodów nie zna %s. Zachowane wartości: %i."_pl, what, count));
    return lines;
}

qv::UnknownAtCentre::UnknownAtCentre(const CGDatabase& database)
{
    // An object with a change, exported or not, may hold values that did not come from the centre,
    // so it proves nothing here.
    const auto note = [this](const MapObject& object) {
        if (!IsKnownToCentre(object.flags) || object.flags.HasAny(AnyChange | AnyExportedChange))
            return;
        const PartsView parts = object.Parts();
        for (const ATTRVALSTC& entry : parts.attributes)
            if (entry.field->isUnknown)
                fields_.emplace(object.code, UnknownName(entry.field->name).stem);
        for (const OBJRELSTC& entry : parts.relations)
            if (entry.relation->isUnknown)
                relations_.insert(entry.relation);
    };
    database.WithRemoved().ForEachObject(OBJSEL::All, note, true);
}

bool qv::UnknownAtCentre::HasField(const CODESTC& code, const FIELDDEFSTC& field) const
{
    // Only the stem is compared, so a value and its description get the same answer.
    return fields_.contains({&code, UnknownName(field.name).stem});
}

std::string qv::NameCodeSet(const CGCodeRegister& codeRegister)
{
    return Format(" Zestaw kodów: '%s'."_pl, TextFromPath(codeRegister.GetRegisterFile()));
}
