#include "core/database/blocksymbols.h"

#include "core/register/coderegister.h"

const def_symbol* qv::FindBlockSymbol(const CGCodeRegister& codeRegister, const JobDrawing& drawing,
                                      std::string_view name)
{
    for (const def_symbol* found : {codeRegister.GetScaleSymbolDef(name), codeRegister.GetCommonSymbolDef(name),
                                    drawing.FindBlockDef(name), codeRegister.GetCommonSymbolDef("PUNKT")})
        if (found)
            return found;
    return nullptr;
}

void qv::MoveBlocksTo(const CGCodeRegister& codeRegister, JobDrawing& drawing)
{
    for (const PRIMHANDLE handle : drawing.Elements()) {
        const auto* element = std::get_if<CPrimBlock>(drawing.Find(handle));
        if (!element || !element->block || drawing.FindBlockDef(element->block->name) == element->block)
            continue;
        CPrimBlock block = *element;
        block.block = FindBlockSymbol(codeRegister, drawing, element->block->name);
        drawing.Replace(handle, block);
    }
}
