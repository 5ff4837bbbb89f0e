// Reads a drawing and hands every element to a derived class. Of the file only definitions stay in memory.
#pragma once

#include "qvcommon/dxf/dxfaxes.h"
#include "qvcommon/dxf/dxfdefinitionsreader.h"

#include <filesystem>
#include <string_view>

class CQvDxfImportMngr
{
public:
    explicit CQvDxfImportMngr(std::filesystem::path file, qv::DxfAxes axes = qv::DxfAxes::Geodetic);
    virtual ~CQvDxfImportMngr();
    CQvDxfImportMngr(const CQvDxfImportMngr&) = delete;
    CQvDxfImportMngr& operator=(const CQvDxfImportMngr&) = delete;

    // A warning tells that the file ended too early; what stands before that was handed over.
    CQvError LoadDxf();

protected:
    // An element cannot be used. True: the rest is not wanted either.
    virtual bool BreakDxf(const CQvError&) { return false; }
    // The user wants to stop.
    virtual bool UserBreak() { return false; }
    virtual CQvError ImportAreaEntity(const CQvDxfAreaEntity& area) = 0;
    virtual CQvError ImportHatchEntity(const CQvDxfHatchEntity& hatch) = 0;
    virtual CQvError ImportTextEntity(const CQvDxfTextEntity& text) = 0;
    virtual CQvError ImportPolylineEntity(const CQvDxfPolylineEntity& line) = 0;
    virtual CQvError ImportBlockInsertEntity(const CQvDxfBlockInsertEntity& insert) = 0;
    virtual void Progress(int) {}
    // An element of a kind that is not read.
    virtual void LeftOut(std::string_view /*kind*/) {}

    const qv::DxfDefinitions& Definitions() const { return frame_.definitions; }
    double DefaultLineWidth() const { return frame_.defaultLineWidth; }

private:
    CQvError ReadEntities(qv::DxfPairReader& file);
    CQvError HandOver(CQvDxfEntity& entity);
    CQvError ImportCopies(const CQvDxfBlockInsertEntity& insert);

    std::filesystem::path path_;
    qv::DxfAxes axes_;
    qv::DxfFrame frame_;
    long long copies_ = 0; // of blocks that stand in rows
};
