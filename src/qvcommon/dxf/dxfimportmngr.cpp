/*
 * Reads the frame with its definitions first and then walks the elements, one at a time, in the
 * order of the file. Each is parsed from its pairs and goes through HandOver, which adapts it and
 * calls the virtual method for its kind. An element that fails goes to BreakDxf, which decides
 * whether reading goes on. Derived classes can look up definitions from the first element on, as
 * the frame is in place by then.
 */
#include "qvcommon/dxf/dxfimportmngr.h"

#include "qvcommon/dxf/dxfreading.h"
#include "qvcommon/text/texttable.h"

#include <type_traits>

using qv::CommonText;

CQvDxfImportMngr::CQvDxfImportMngr(std::filesystem::path file, qv::DxfAxes axes) : path_(std::move(file)), axes_(axes)
{
}

CQvDxfImportMngr::~CQvDxfImportMngr() = default;

CQvError CQvDxfImportMngr::LoadDxf()
{
    if (path_.empty())
        return CQvError(CommonText(6011)).SetErrFileAndLine();
    qv::DxfPairReader file;
    if (CQvError error = file.Open(path_); error.IsError())
        return error.SetErrFileAndLine();
    Progress(0);
    qv::Result<qv::DxfFrame> frame = qv::ReadDxfFrame(file, [this] { return !UserBreak(); });
    if (frame.IsError())
        return frame.error.SetErrFileAndLine();
    frame_ = std::move(frame.value);
    // Blocks exchange their axes once here, elements one by one in HandOver; both must follow the
    // same setting or inserts would not fit their blocks.
    if (axes_ == qv::DxfAxes::Drawing)
        for (CQvDxfBlock& block : frame_.definitions.blocks)
            qv::ExchangeAxes(block);
    return ReadEntities(file);
}

CQvError CQvDxfImportMngr::ReadEntities(qv::DxfPairReader& file)
{
    const auto incomplete = [] {
        const CQvError error = qv::DxfLacksEnd("ENTITIES");
        return CQvError::Warning(error.GetMessage());
    };
    qv::DxfPairs pairs;
    do {
        if (!file.Next())
            return incomplete();
    } while (file.Pair().code != 0);
    // The current pair is here the one with code 0 that names an element. ReadDxfElementPairs has
    // to stop at the next such pair, as the loop itself does not read on.
    while (!file.Pair().Is(0, "ENDSEC") && !file.Pair().Is(0, "EOF")) {
        const std::string name(file.Pair().value);
        // What the file has of its last element may be half a number.
        if (!qv::ReadDxfElementPairs(file, name, pairs))
            return incomplete();
        Progress(file.Percent());
        if (UserBreak())
            return CQvError::Cancelled();
        if (!qv::IsReadDxfEntity(name)) {
            LeftOut(name);
            continue;
        }
        qv::Result<CQvDxfEntity> entity = qv::ReadDxfEntity(name, pairs);
        const CQvError error = entity.IsError() ? entity.error : HandOver(entity.value);
        // A stop that BreakDxf wants counts as success, so LoadDxf then returns no error.
        if (error.IsError() && BreakDxf(error))
            return {};
    }
    return {};
}

CQvError CQvDxfImportMngr::ImportCopies(const CQvDxfBlockInsertEntity& insert)
{
    constexpr long long mostCopies = 1000000; // in a whole drawing; more would fill all memory
    // Single inserts are not counted. A first grid of 1000 by 1000 is still split, but the next
    // one exceeds the limit and is handed over whole, with its columns and rows.
    if ((insert.columns == 1 && insert.rows == 1) || (copies_ += insert.columns * insert.rows) > mostCopies)
        return ImportBlockInsertEntity(insert);
    CQvError error;
    for (const CQvDxfBlockInsertEntity& copy : insert.Copies())
        if (error = ImportBlockInsertEntity(copy); error.IsError())
            break;
    return error;
}

CQvError CQvDxfImportMngr::HandOver(CQvDxfEntity& entity)
{
    if (axes_ == qv::DxfAxes::Drawing)
        qv::ExchangeAxes(entity);
    return std::visit(
        [this](auto& one) -> CQvError {
            using Entity = std::decay_t<decltype(one)>;
            // An empty element has none of these fields, so the block must vanish at compile time.
            if constexpr (!std::is_same_v<Entity, std::monostate>) {
                if (one.isInvisible || !one.isModelSpace)
                    return {};
                if constexpr (!std::is_same_v<Entity, CQvDxfTextEntity>)
                    one.lineScale *= frame_.lineScale;
            }
            if constexpr (std::is_same_v<Entity, CQvDxfPolylineEntity>)
                return ImportPolylineEntity(one);
            else if constexpr (std::is_same_v<Entity, CQvDxfTextEntity>)
                return ImportTextEntity(one);
            else if constexpr (std::is_same_v<Entity, CQvDxfBlockInsertEntity>)
                return ImportCopies(one);
            else if constexpr (std::is_same_v<Entity, CQvDxfHatchEntity>)
                return ImportHatchEntity(one);
            else if constexpr (std::is_same_v<Entity, CQvDxfAreaEntity>)
                return ImportAreaEntity(one);
            else
                return {};
        },
        entity);
}
