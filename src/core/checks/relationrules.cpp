#include "core/checks/relationrules.h"

#include "core/coretext.h"
#include "core/database/faults.h"
#include "core/register/coderegister.h"
#include "qvcommon/text/format.h"

#include <algorithm>

namespace {

AnalysisFinding CheckPartners(const CGDatabase& database, const MapObject& object)
{
    const PartList<OBJRELSTC> relations = object.Parts().relations;
    for (std::size_t i = 0; i < relations.size(); ++i) {
        const auto& [relation, other, otherIsFirst] = relations[i];
        const MapObject* partner = database.GetLiveObject(other);
        if (!partner || !partner->IsLive())
            return {CQvError(qv::CoreText(1314), {}, qv::faults::PartnerIsGone), i};
        const CODESTC& first = otherIsFirst ? *partner->code : *object.code;
        const CODESTC& second = otherIsFirst ? *object.code : *partner->code;
        if (!relation || !database.GetRegister().IsRelationAllowed(first, second, *relation))
            return {CQvError(qv::CoreText(1351), {}, qv::faults::RelationNotAllowed), i};
    }
    return {};
}

// The text for a wrong number of relations, or 0.
int FindWrongNumber(HowMany wanted, std::ptrdiff_t count)
{
    if (wanted == HowMany::AtMostOne && count > 1)
        return 1340;
    if (wanted == HowMany::ExactlyOne && count != 1)
        return 1341;
    return wanted == HowMany::AtLeastOne && count < 1 ? 1342 : 0;
}

// An object keeps its relations with removed ones, in case that they come back.
int CheckNumber(const CGDatabase& database, const MapObject& object, const RELATIONSTC& relation)
{
    const auto isPresent = [&](const OBJRELSTC& entry) {
        const MapObject* partner = database.GetLiveObject(entry.other);
        return entry.relation == &relation && partner && partner->active;
    };
    const auto holds = [&](const std::vector<const CODESTC*>& codes) {
        return std::ranges::find(codes, object.code) != codes.end();
    };
    const bool isFirst = holds(relation.firstCodes), isSecond = holds(relation.secondCodes);
    if ((isFirst && relation.Has(RELATIONSTC::Flag::FirstExempt)) ||
        (isSecond && relation.Has(RELATIONSTC::Flag::SecondExempt)))
        return 0;
    const std::ptrdiff_t count = std::ranges::count_if(object.Parts().relations, isPresent) +
                                 std::ranges::count(object.Parts().nilReasons, &relation, &NILREASONSTC::relation);
    const int text = isFirst ? FindWrongNumber(relation.FirstSide(), count) : 0;
    return text == 0 && isSecond ? FindWrongNumber(relation.SecondSide(), count) : text;
}

} // namespace

AnalysisFinding CheckObjectRelations(const CGDatabase& database, const MapObject& object)
{
    if (!object.code)
        return {};
    if (AnalysisFinding found = CheckPartners(database, object); found.error.IsError())
        return found;
    constexpr int lastWithoutNumbers = 5; // version of the register
    const CGCodeRegister& codes = database.GetRegister();
    if (codes.GetVersion() <= lastWithoutNumbers)
        return {};
    std::string texts;
    for (const RELATIONSTC* relation : codes.GetCodeRelations(*object.code, CGCodeRegister::Side::Either))
        if (const int text = CheckNumber(database, object, *relation))
            texts += (texts.empty() ? "" : "\n") + qv::Format(qv::CoreText(text), relation->name);
    return {texts.empty() ? CQvError() : CQvError::Warning(texts, {}, qv::faults::WrongNumberOfRelations)};
}
