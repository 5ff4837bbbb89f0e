/*
 * Cuts the objects section of a SORTA file into the lines of single objects, then turns those
 * lines into an ImportedObject. SplitObjects searches large parts of the text separately and joins
 * what they found in file order. Read takes one object at a time: it resets the reader's working
 * state, sends each line through ReadLine to the method for its letter, and lets Finish put the
 * result together. Since lines refer to the description, symbol or primitive before them, their
 * order matters, and lastLetter_ remembers what a scale name belongs to. The first error ends the
 * reading of that object and travels in its result.
 */
#include "core/exchange/sorta/objectreader.h"

#include "core/attributes/attributes.h"
#include "core/database/faults.h"
#include "core/database/place.h"
#include "core/exchange/fileerrors.h"
#include "core/exchange/primitivetypes.h"
#include "core/exchange/sorta/oldcodes.h"
#include "qvcommon/base/parallel.h"
#include "qvcommon/files/linereader.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/report/qvnilreason.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/trim.h"

#include <algorithm>

namespace {

constexpr int geometryError = 1;
constexpr int typeError = 126;
constexpr int tooManyVertices = 127;
constexpr int recordError = 129;

// 65536 bytes; ReadLine measures this after trailing spaces are gone, and skipped comments may be
// longer.
constexpr std::size_t longestLine = std::size_t(64) << 10;

// Beginnings of comment lines that ReadLine takes as data in a PQV file and skips in an STQ file.
constexpr std::string_view commentedDescription = ";D,0.0,", commentedScaleName = ";Y,";

} // namespace

namespace {

// A part of the section of the objects, cut at a line.
struct Heads
{
    struct Head
    {
        // The byte offset and the line are relative to the part, because a part is searched
        // without knowing how many lines precede it; SplitObjects adds the rest.
        std::size_t at, line; // counted from 0 in the part
        bool isPointLike;
    };
    std::vector<Head> heads;
    std::size_t lineCount = 0;
    // npos says that no section heading was met in this part.
    std::size_t end = std::string_view::npos; // where the next section begins
};

// Collects the lines beginning with "A,", each of which opens an object, and stops at the first
// line that looks like a section heading.
Heads FindHeads(std::string_view text)
{
    Heads found;
    qv::LineReader lines(text);
    std::size_t lineStart = 0;
    for (std::string_view line; lines.Next(line); lineStart = lines.Position()) {
        // A heading needs both brackets, so a line with a lone '[' does not end the objects.
        if (line.starts_with('[') && line.find(']') != std::string_view::npos) {
            found.end = lineStart;
            break;
        }
        if (!line.starts_with("A,"))
            continue;
        // The type stands behind the second comma: in "A,ABC,4" the search from 2 finds the comma
        // at 5, so typeAt is 6. With no second comma, npos is cut down to the last character and
        // typeAt equals the line's length, which leaves an empty but valid substr.
        const std::size_t typeAt = std::min(line.find(',', 2), line.size() - 1) + 1;
        const auto type = static_cast<qv::SortaType>(qv::LeadingInteger(line.substr(typeAt)));
        found.heads.push_back(
            {lineStart, lines.LineNumber() - 1, type == qv::SortaType::Point || type == qv::SortaType::Text});
    }
    found.lineCount = lines.LineNumber();
    return found;
}

// The parts lie end to end in the same memory and none is cut inside a line. SplitObjects relies
// on both, as an object may begin in one part and end in the next.
std::vector<std::string_view> CutAtLines(std::string_view text)
{
    constexpr std::size_t partSize = std::size_t(4) << 20;
    std::vector<std::string_view> parts;
    while (!text.empty()) {
        // The search starts 4 MiB in, so a part runs on to the end of the line it reaches there.
        // Without another line break the rest of the text becomes the last part.
        const std::size_t end = std::min(text.find('\n', partSize), text.size() - 1) + 1;
        parts.push_back(text.substr(0, end));
        text.remove_prefix(end);
    }
    return parts;
}

} // namespace

// Each object reaches from its head to the next head, the next section or the end of the text.
// Lines before the first head belong to no object and are dropped. `firstLine` is the number of
// the first line of `text`, so the objects carry line numbers of the whole file.
std::vector<qv::ObjectLines> qv::SplitObjects(std::string_view text, std::size_t firstLine)
{
    const std::vector<std::string_view> parts = CutAtLines(text);
    std::vector<Heads> found(parts.size());
    // Each part writes only its own slot of `found`, so the order of the searches does not matter;
    // whatever depends on the order of the file waits for the loop below.
    ForBlocks(parts.size(), 1, [&](std::size_t i, std::size_t) { found[i] = FindHeads(parts[i]); });
    std::vector<ObjectLines> objects;
    const char* start = nullptr;
    // Completes the object opened last; before the first head there is none, and `start` is still
    // null.
    const auto close = [&](const char* end) {
        if (!objects.empty())
            objects.back().text = {start, end};
    };
    for (std::size_t i = 0; i < parts.size(); ++i) {
        for (const Heads::Head& head : found[i].heads) {
            close(parts[i].data() + head.at);
            start = parts[i].data() + head.at;
            objects.push_back({{}, firstLine + head.line, head.isPointLike});
        }
        firstLine += found[i].lineCount;
        if (found[i].end != std::string_view::npos) {
            // Cuts the text at the heading so that the last object ends there. Leaving the loop
            // matters too: later parts were searched as well, and their heads belong to other
            // sections.
            text = text.substr(0, static_cast<std::size_t>(parts[i].data() - text.data()) + found[i].end);
            break;
        }
    }
    close(text.data() + text.size());
    return objects;
}

qv::SortaObjectReader::SortaObjectReader(const CGDatabase& database, const FieldNamesOfCodes& names, SortaKind kind,
                                         const ScaleNames& scales)
    : database_(database), kind_(kind), texts_(database.Texts()), scaleName_(texts_.Add(scales.ofJob)),
      fileScaleName_(texts_.Add(scales.ofFile)), values_(database, names, texts_)
{
}

// Keeps the first error only, so a caller may go on after a refusal without hiding its cause. Read
// checks for the error before each line and before Finish.
void qv::SortaObjectReader::Refuse(int number, std::string_view message)
{
    if (!imported_.error.IsError())
        imported_.error = CQvError(message, {}, number);
}

// One reader serves many objects in turn, so whatever an object leaves behind must be reset here.
// A new member that holds state of an object belongs in this list unless something else clears it.
qv::ImportedObject qv::SortaObjectReader::Read(const ObjectLines& lines)
{
    imported_ = {};
    imported_.line = lines.line;
    head_ = {};
    lastLetter_ = 0;
    bitsForNextVertex_ = 0;
    hasAuxiliaryPosition_ = isDirected_ = false;
    attributes_.clear();
    descriptions_.clear();
    symbols_.clear();
    primitive_ = {};
    primitives_ = {};
    // primitiveScales_ and primitiveSize_ are missing here because KeepPrimitive clears them
    // before a new primitive is opened, even when the object before was refused halfway.
    primitiveCount_ = documentCount_ = 0;

    LineReader reader(lines.text);
    for (std::string_view line; !imported_.error.IsError() && reader.Next(line);)
        ReadLine(TrimRight(line, " "));
    if (!imported_.error.IsError())
        Finish();
    // The moved-from member is given a fresh value at the start of the next call.
    return std::move(imported_);
}

// Filters comments, then takes the first character as the record's letter and what follows the
// first comma as its fields. In a PQV file ";D,0.0,x" is read as letter 'D' with the fields
// "0.0,x".
void qv::SortaObjectReader::ReadLine(std::string_view line)
{
    // A commented scale name counts only behind a commented description; elsewhere ";Y," is a
    // plain comment.
    const bool isHidden =
        line.starts_with(commentedDescription) || (lastLetter_ == ';' && line.starts_with(commentedScaleName));
    if (line.empty() || (line.front() == ';' && !(isHidden && kind_ == SortaKind::Pqv)))
        return;
    if (line.size() > longestLine)
        return Refuse(recordError, "Za długi wiersz obiektu."_pl);
    if (isHidden)
        line.remove_prefix(1);
    const char letter = line.front();
    // 'Y' leaves lastLetter_ alone, so several scale names in a row all refer to the same record.
    // Skipped comments do not get this far and do not change it either.
    if (letter != 'Y')
        lastLetter_ = isHidden ? ';' : letter;
    const std::size_t comma = line.find(',');
    ReadRecord(letter, comma == std::string_view::npos ? std::string_view() : line.substr(comma + 1));
}

void qv::SortaObjectReader::ReadRecord(char letter, std::string_view fieldTexts)
{
    // STQ files know the letters A to E only, so placements and primitives of the other letters
    // come from PQV files alone. There an unfamiliar letter ends in ReadPrimitiveDetail, which
    // passes over what does not fit the open primitive.
    if (kind_ == SortaKind::Stq && (letter < 'A' || letter > 'E'))
        return Refuse(recordError, "Nieprawidłowe dane obiektu."_pl);
    FieldReader fields(fieldTexts, texts_);
    switch (letter) {
    case 'A':
        return TransferHead(fields, head_, kind_);
    case 'B':
        return ReadVertex(fieldTexts);
    case 'C':
        return ReadAttribute(fieldTexts);
    case 'D':
        return ReadDescription(fields);
    case 'E':
        return ReadRelation(fields);
    case 'V':
        return ReadSymbol(fields);
    case 'W':
        return ReadDirection(fields);
    case 'Y':
        return ReadScaleName(fields);
    case 'M':
        return ReadPrimitive(fields);
    case 'X':
        return CountDocument(fields);
    default:
        return ReadPrimitiveDetail(letter, fields);
    }
}

// --- Geometry and values

void qv::SortaObjectReader::ReadVertex(std::string_view fieldTexts)
{
    FieldReader fields(fieldTexts, texts_);
    SortaVertex vertex;
    TransferVertex(fields, vertex);
    // A vertex without both coordinates is passed over without an error.
    if (!IsSet(vertex.x) || !IsSet(vertex.y))
        return;
    // A position in another system becomes four attributes instead of a vertex, and only the first
    // one of an object counts. This comes before IsOnEarth, which is meant for the coordinates of
    // the job.
    if (!vertex.auxiliarySystem.empty()) {
        if (std::exchange(hasAuxiliaryPosition_, true))
            return;
        // A second reader goes over the same fields to get the coordinates as the file wrote them,
        // not as converted numbers; Skip passes the field in front of them.
        FieldReader texts(fieldTexts, texts_);
        texts.Skip();
        for (const std::string_view name : {SystemField::OtherX, SystemField::OtherY, SystemField::OtherHeight})
            attributes_.push_back({name, texts.Next()});
        attributes_.push_back({SystemField::OtherSystem, vertex.auxiliarySystem});
        return;
    }
    // Such a record is no vertex itself. Its edge bits are collected until the next stored vertex
    // takes them, and std::exchange below makes sure that they are used once.
    if (vertex.bits & VertexBits::ForNextVertex) {
        bitsForNextVertex_ |= vertex.bits & VertexBits::Edges;
        return;
    }
    if (!IsOnEarth({vertex.x, vertex.y}))
        return Refuse(qv::faults::WrongPosition, "Błędne współrzędne punktu."_pl);
    // A single vertex carries no bits, so it says nothing of a line behind it.
    const std::uint32_t bits = (vertex.bits ? vertex.bits : VertexBits::Drawn) | std::exchange(bitsForNextVertex_, 0);
    // A vertex marked for both lists goes to the visible one.
    const bool isPrimary = (bits & VertexBits::PrimaryList) && !(bits & VertexBits::VisibleList);
    std::vector<ImportedVertex>& list = isPrimary ? imported_.primary : imported_.visible;
    if (list.size() == qv::MostRecords)
        return Refuse(tooManyVertices, "Przekroczona maksymalna liczba punktów oparcia obiektu."_pl);
    list.push_back({vertex.point, {vertex.x, vertex.y}, vertex.height, {}, bits});
}

// Works on the raw text and not on a FieldReader, because a value may hold commas. Only the first
// '=' divides: "N=a=b,c" gives the name "N" and the value "a=b,c". Without '=' the whole text is a
// name with an empty value.
void qv::SortaObjectReader::ReadAttribute(std::string_view fields)
{
    const std::size_t equals = fields.find('=');
    const std::string_view name = fields.substr(0, equals).substr(0, LongestName);
    if (name.empty())
        return;
    if (attributes_.size() == qv::MostRecords)
        return Refuse(recordError, "Przekroczona maksymalna liczba atrybutów obiektu."_pl);
    attributes_.push_back({name, equals == std::string_view::npos ? std::string_view() : fields.substr(equals + 1)});
}

void qv::SortaObjectReader::ReadRelation(FieldReader& fields)
{
    ImportedRelation relation;
    fields.Text(relation.other, LongestIdentifier);
    relation.name = fields.Next();
    // The side is read in both kinds of file but heeded only in PQV.
    if (const std::string_view side = fields.Next(); kind_ == SortaKind::Pqv && !side.empty())
        relation.otherIsFirst = side == "1";
    if (relation.other.empty() || relation.name.empty())
        return;
    constexpr std::string_view nilEnding = ".v";
    // With this ending the first field holds a reason for the missing object instead of an
    // identifier. The ending has to go before the length check and the register lookup, which need
    // the bare name. A reason that is not recognised drops the relation silently.
    if (relation.name.ends_with(nilEnding)) {
        relation.name.remove_suffix(nilEnding.size());
        relation.nilReason = static_cast<NILREASON>(CQvNilReason::GetNilReason(relation.other));
        if (relation.nilReason == NILREASON::None)
            return;
    }
    // An overlong name costs the relation, not the object, hence a warning instead of Refuse.
    if (relation.name.size() > LongestRelationName)
        return imported_.warnings.push_back(
            CQvError(Format("Za długa nazwa relacji '%s'."_pl, relation.name), {}, recordError));
    const RELATIONSTC* known = database_.GetRegister().GetRelation(relation.name);
    relation.isUnknown = (known ? *known : database_.GetRegister().GetUnknownRelation(relation.name)).isUnknown;
    imported_.relations.push_back(relation);
}

// --- Placements

void qv::SortaObjectReader::ReadDescription(FieldReader& fields)
{
    // Allows the next direction line to turn this description.
    isDirected_ = false;
    DESCPLACESTC placement;
    TransferDescription(fields, placement, kind_);
    if (placement.key.IsEmpty())
        return;
    if (descriptions_.size() == qv::MostRecords)
        return Refuse(recordError, "Przekroczona maksymalna liczba opisów obiektu."_pl);
    descriptions_.push_back(placement);
}

// Turns the description read last towards a target point. Only the first usable target after a
// description counts.
void qv::SortaObjectReader::ReadDirection(FieldReader& fields)
{
    CQvPoint2 target;
    fields.Position(target);
    if (descriptions_.empty() || target.IsNull() || std::exchange(isDirected_, true))
        return;
    DESCPLACESTC& placement = descriptions_.back();
    if (!placement.position.IsNull())
        placement.angle = GMVectAngle(placement.position, target);
    // Alignments that depend on the direction of the text become those of its side.
    const int alignment = placement.alignment;
    // The first range falls to the first number of its group of three: 1 to 3 give 1, 4 to 6 give
    // 4, 10 to 12 give 10. The second range maps to the same four results, so 20 gives 1 and 23
    // gives 10. Values outside the three ranges stay as they are.
    if (alignment >= 1 && alignment <= 12)
        placement.alignment = static_cast<std::int16_t>((alignment - 1) / 3 * 3 + 1);
    else if (alignment >= 20 && alignment <= 23)
        placement.alignment = static_cast<std::int16_t>((alignment - 20) * 3 + 1);
    else if (alignment >= 15 && alignment <= 17)
        placement.alignment = 15;
}

void qv::SortaObjectReader::ReadSymbol(FieldReader& fields)
{
    SYMBPLACESTC placement;
    TransferSymbol(fields, placement);
    if (static_cast<int>(placement.kind) == 0)
        return;
    if (symbols_.size() == qv::MostRecords)
        return Refuse(recordError, "Przekroczona maksymalna liczba edycji grafiki obiektu."_pl);
    symbols_.push_back(placement);
}

// Nothing of a document is kept here.
void qv::SortaObjectReader::CountDocument(FieldReader& fields)
{
    // After six fields `last` holds the sixth and `lastButOne` the fifth; a document counts only
    // if both are filled.
    constexpr int fieldCount = 6;
    std::string last, lastButOne;
    for (int i = 0; i < fieldCount; ++i)
        lastButOne = std::exchange(last, fields.NextQuoted());
    if (!last.empty() && !lastButOne.empty() && ++documentCount_ > qv::MostRecords)
        Refuse(recordError, "Przekroczona maksymalna liczba dokumentów obiektu."_pl);
}

// Gives the name to the record that lastLetter_ points to. A description or symbol keeps the first
// name it gets, while a primitive collects each different one, to be copied for all of them in
// KeepPrimitive.
void qv::SortaObjectReader::ReadScaleName(FieldReader& fields)
{
    PooledText name;
    fields.Name(name, LongestName);
    if ((lastLetter_ == 'D' || lastLetter_ == ';') && !descriptions_.empty() &&
        descriptions_.back().scaleName.IsEmpty()) {
        descriptions_.back().scaleName = name;
        fields.Name(descriptions_.back().secondName, LongestRelationName);
    } else if (lastLetter_ == 'V' && !symbols_.empty() && symbols_.back().scaleName.IsEmpty()) {
        symbols_.back().scaleName = name;
    } else if (lastLetter_ == 'M' && std::ranges::find(primitiveScales_, name) == primitiveScales_.end()) {
        if (primitiveScales_.size() == qv::MostRecords)
            return Refuse(recordError, "Przekroczona maksymalna liczba konfiguracji prymitywu obiektu."_pl);
        primitiveScales_.push_back(name);
    }
}

// --- Own primitives

void qv::SortaObjectReader::ReadPrimitive(FieldReader& fields)
{
    CPrimObjHeader header;
    TransferPrimitiveHead(fields, header);
    // The callback gets an element of the type that belongs to the kind. KeepPrimitive must run
    // before primitive_ is overwritten, since the previous primitive is complete only when the
    // next one begins.
    const bool isKnown = MakePrimitive(header.kind, [&](auto element) {
        KeepPrimitive();
        static_cast<CPrimObjHeader&>(element) = header;
        primitive_ = std::move(element);
    });
    if (!isKnown)
        lastLetter_ = 0; // the scales of an unknown primitive are not those of the one before
}

// Which letters count depends on the type of the open primitive; a detail that does not fit it, or
// comes before any primitive, is ignored. primitiveSize_ grows with vertices and block attributes,
// the parts that KeepPrimitive has to multiply by the scales.
void qv::SortaObjectReader::ReadPrimitiveDetail(char letter, FieldReader& fields)
{
    const auto addVertex = [&](auto& vertices) {
        TransferPrimitiveVertex(fields, vertices.emplace_back());
        ++primitiveSize_;
    };
    if (auto* block = std::get_if<CPrimObjBlock>(&primitive_)) {
        if (letter == 'S')
            TransferBlock(fields, *block);
        else if (letter == 'N') {
            TransferBlockAttribute(fields, block->attributes.emplace_back());
            ++primitiveSize_;
        }
    } else if (auto* arc = std::get_if<CPrimObjArc>(&primitive_); arc && letter == 'R') {
        TransferArc(fields, *arc);
    } else if (auto* text = std::get_if<CPrimObjText>(&primitive_); text && letter == 'P') {
        TransferPrimitiveText(fields, *text);
    } else if (auto* hatch = std::get_if<CPrimObjHatch>(&primitive_)) {
        if (letter == 'T')
            TransferHatch(fields, *hatch);
        else if (letter == 'O')
            addVertex(hatch->outline);
    } else if (auto* spline = std::get_if<CPrimObjSpline>(&primitive_)) {
        if (letter == 'U')
            TransferSpline(fields, *spline);
        else if (letter == 'O')
            addVertex(spline->controls);
    } else if (auto* polyline = std::get_if<CPrimObjPolyline>(&primitive_); polyline && letter == 'O') {
        addVertex(polyline->vertices);
    } else if (auto* point = std::get_if<CPrimObjPoint>(&primitive_); point && letter == 'O') {
        TransferPrimitiveVertex(fields, point->position);
    }
}

// The file names the scales of a primitive together; here it stands once for each.
void qv::SortaObjectReader::KeepPrimitive()
{
    // A primitive without scale names of its own belongs to the scale of the job.
    if (primitiveScales_.empty())
        primitiveScales_.push_back(scaleName_);
    // No register has that many scales: such a file would only fill the memory.
    constexpr std::size_t mostVertices = 10'000'000;
    // Nothing is open at the first primitive of an object, or in Finish when it had none; then
    // only the clearing below takes effect.
    if (!std::holds_alternative<std::monostate>(primitive_)) {
        // Counts primitives as the file lists them, not their copies. The size check counts the
        // copies: 10 scales with 999,999 vertices make exactly 10,000,000 and pass, one vertex
        // more is refused.
        if (++primitiveCount_ > qv::MostRecords)
            Refuse(recordError, "Przekroczona maksymalna liczba prymitywów obiektu."_pl);
        else if (primitiveScales_.size() * (primitiveSize_ + 1) > mostVertices)
            Refuse(recordError, "Przekroczona maksymalna liczba konfiguracji prymitywu obiektu."_pl);
        else
            for (const PooledText name : primitiveScales_)
                AddPrimitive(name);
    }
    primitive_ = {};
    primitiveScales_.clear();
    primitiveSize_ = 0;
}

// Copies the open primitive into the list of its own type, leaving primitive_ intact for the next
// scale.
void qv::SortaObjectReader::AddPrimitive(PooledText scaleName)
{
    std::visit(
        [&]<typename Primitive>(const Primitive& primitive) {
            if constexpr (!std::is_same_v<Primitive, std::monostate>)
                ListOf<Primitive>(primitives_).emplace_back(primitive).scaleName = scaleName;
        },
        primitive_);
}

// --- The finished object

namespace {

// Older files hold no more of a name than its beginning.
const CODESTC* FindCutName(const CGCodeRegister& codes, std::string_view beginning)
{
    // Only a name of exactly this length can have been cut. If two codes share the beginning, the
    // choice would be arbitrary, so neither is taken.
    constexpr std::size_t longestInOlderFiles = 15;
    if (beginning.size() != longestInOlderFiles)
        return nullptr;
    const CODESTC* found = nullptr;
    for (const auto& code : codes.GetCodes())
        if (qv::EqualNoCase(std::string_view(code->name).substr(0, longestInOlderFiles), beginning)) {
            if (found)
                return nullptr;
            found = code.get();
        }
    return found;
}

} // namespace

// Tries the name as it stands, then its successor, then a cut name. Taking a successor also
// changes head_.type and possibly the outline, so this must run before CheckGeometry and
// ApplyVertexBits.
const CODESTC* qv::SortaObjectReader::FindCode()
{
    const CGCodeRegister& codes = database_.GetRegister();
    const std::string_view name = head_.code;
    if (const CODESTC* code = codes.FindCode(name))
        return code;
    const CodeSuccessor* successor = FindSuccessor(name);
    const CODESTC* code = successor ? codes.GetCodeByName(successor->newCode) : nullptr;
    if (!code)
        return FindCutName(codes, name);
    head_.type = TypeOf(code->type);
    if (successor->outline == OutlineChange::None)
        return code;
    for (std::vector<ImportedVertex>* list : {&imported_.visible, &imported_.primary})
        for (ImportedVertex& vertex : *list)
            vertex.fileBits &= ~VertexBits::Edges;
    // The visible outline becomes the primary one only if the file gave no primary; otherwise it
    // is dropped. The clear also empties the list that was just moved from.
    if (successor->outline == OutlineChange::MoveToPrimary) {
        if (imported_.primary.empty())
            imported_.primary = std::move(imported_.visible);
        imported_.visible.clear();
    }
    return code;
}

namespace {

// The file marks where an edge begins and ends; the vertices carry the mark all along it.
std::uint32_t ApplyVertexBits(std::vector<qv::ImportedVertex>& list, std::uint32_t openEdges)
{
    using namespace qv::VertexBits;
    // The start is added before the flags are set and the end is removed after them, so both end
    // vertices carry the mark: a start at the second vertex and an end at the fourth mark the
    // second, third and fourth.
    for (qv::ImportedVertex& vertex : list) {
        const std::uint32_t bits = vertex.fileBits;
        openEdges |= bits & (FirstEdgeStart | SecondEdgeStart);
        vertex.flags.Set(VertexFlag::Gap, !(bits & Drawn));
        vertex.flags.Set(VertexFlag::ArcStart, (bits & ArcStart) != 0);
        vertex.flags.Set(VertexFlag::OuterContour, (bits & OuterContour) != 0);
        vertex.flags.Set(VertexFlag::Hole, (bits & Hole) != 0);
        vertex.flags.Set(VertexFlag::FirstEdge, (openEdges & FirstEdgeStart) != 0);
        vertex.flags.Set(VertexFlag::SecondEdge, (openEdges & SecondEdgeStart) != 0);
        if (bits & FirstEdgeEnd)
            openEdges &= ~FirstEdgeStart;
        if (bits & SecondEdgeEnd)
            openEdges &= ~SecondEdgeStart;
    }
    // Edges still open go back to the caller, who may continue them in another list.
    return openEdges;
}

} // namespace

// Builds the object from what the lines left behind. The order matters: the primitive still open
// has to be stored, the code found before geometry can be checked against it, and points placed
// before the vertex bits are applied.
void qv::SortaObjectReader::Finish()
{
    KeepPrimitive();
    if (kind_ == SortaKind::Pqv)
        imported_.object.flags = FlagsFromSorta(head_.flags);
    const auto type = static_cast<int>(head_.type);
    if (type < static_cast<int>(SortaType::Point) || type > static_cast<int>(SortaType::Info))
        return Refuse(typeError, Format("Błędny typ '%i' obiektu."_pl, type));
    const CODESTC* code = FindCode();
    if (!code || code->type == CodeType::None) {
        // The object is refused either way; the flag tells the caller that it is one of those to
        // be left out.
        imported_.isUnwanted = kind_ == SortaKind::Pqv && IsUnwanted();
        return Refuse(ErrorUnknownCode, Format("Błędny lub nieznany kod '%s'."_pl, head_.code));
    }
    imported_.name = head_.identifier;
    imported_.object.code = code;
    if (!CheckGeometry())
        return Refuse(geometryError, "Błąd wczytywania geometrii obiektu."_pl);
    values_.Fill(imported_, attributes_);
    if (kind_ == SortaKind::Pqv)
        imported_.missingFields = values_.FindFieldsWithoutLine(*code);
    // Comes after the attributes have been filled in, so the height of a point's vertex is set
    // last.
    if (imported_.object.Kind() == ObjectKind::Point)
        PlacePoint();
    else if (imported_.object.Kind() == ObjectKind::Info)
        imported_.visible = imported_.primary = {};
    const std::uint32_t openEdges = ApplyVertexBits(imported_.visible, 0);
    // In an area an edge left open at the end of the visible outline runs on into the primary one;
    // for other types the primary list starts afresh.
    ApplyVertexBits(imported_.primary, head_.type == SortaType::Area ? openEdges : 0);
    if (code->type != CodeType::Info)
        AddDrawing();
}

bool qv::SortaObjectReader::IsUnwanted() const
{
    return database_.GetRegister().IsSkippedCode(head_.code) ||
           (head_.type == SortaType::Info && head_.code.size() == 6 && head_.code.starts_with("GEZ"));
}

// Compares the type named in the file with the type of the code, which Finish must have set
// already.
bool qv::SortaObjectReader::CheckGeometry() const
{
    const CodeType code = imported_.object.code->type;
    const std::size_t visible = imported_.visible.size(), primary = imported_.primary.size();
    switch (head_.type) {
    case SortaType::Point:
    case SortaType::Text:
        return imported_.object.Kind() == ObjectKind::Point;
    case SortaType::Line:
        return code == CodeType::Line;
    case SortaType::Area:
        // An area may also stand under a line code if it has an outline: at least two primary
        // vertices, or no primary and at least two visible ones. So 3 visible and 0 primary pass,
        // 3 visible and 1 primary do not.
        return code == CodeType::Area || (code == CodeType::Line && primary != 1 && (visible >= 2 || primary > 0));
    case SortaType::Info:
        break;
    }
    // An object given as info may have a code of another type as long as it brings no vertices.
    return imported_.object.Kind() == ObjectKind::Info || (visible == 0 && primary == 0);
}

// Moves the first visible vertex into the object's position and empties both lists. A point
// without one is accepted only if its code allows objects without geometry.
void qv::SortaObjectReader::PlacePoint()
{
    MapObject& point = imported_.object;
    if (imported_.visible.empty()) {
        if (!point.code->flags.Has(CodeFlag::NoGeometry))
            Refuse(qv::faults::WrongPosition, "Błędne współrzędne punktu."_pl);
        return;
    }
    point.position = imported_.visible.front().position;
    if (const double height = imported_.visible.front().height; IsSet(height))
        static_cast<void>(SetAttrNumber(database_, point, SystemField::Height, height));
    imported_.visible.clear();
    imported_.primary.clear();
}

// Runs TurnPointSymbol first, so that its symbol passes through the same loop as the others: a
// scale name already set is kept, an empty one becomes that of the job.
void qv::SortaObjectReader::AddDrawing()
{
    if (kind_ == SortaKind::Stq && symbols_.empty() && IsSet(head_.angle))
        TurnPointSymbol();
    for (DESCPLACESTC& placement : descriptions_)
        if (placement.scaleName.IsEmpty())
            placement.scaleName = scaleName_;
    for (SYMBPLACESTC& placement : symbols_)
        if (placement.scaleName.IsEmpty())
            placement.scaleName = scaleName_;
    // EditParts is called only when there is something to store, for each of the three kinds of
    // drawing.
    if (!descriptions_.empty())
        imported_.object.EditParts().descriptionPlacements = descriptions_;
    if (!symbols_.empty())
        imported_.object.EditParts().symbolPlacements = symbols_;
    if (primitiveCount_ > 0)
        imported_.object.EditParts().ownPrimitives = std::make_shared<CPrimObjContainer>(std::move(primitives_));
}

// Plain files give the angle of an object's only symbol in its head.
void qv::SortaObjectReader::TurnPointSymbol()
{
    const std::vector<CODEPRIMITIVESTC>& symbols = imported_.object.code->presentation.primitives;
    // The angle is used only if it can mean a single thing: the code draws exactly one symbol, and
    // that is a rotatable point symbol at the label point.
    if (symbols.size() != 1 || symbols.front().key != PointSymbolKey || !symbols.front().rotatable ||
        symbols.front().placement != SymbolPlacement::LabelPoint)
        return;
    SYMBPLACESTC& placement = symbols_.emplace_back();
    placement.scaleName = fileScaleName_;
    placement.key = PointSymbolKey;
    // The head gives the angle in grads, the placement holds radians: 100 grads become about
    // 1.5708.
    placement.parameters[1] = head_.angle * RadiansPerGrad;
}
