/*
 * Collects the lines and outlines of a drawing as chains of points, sorted into closed and open
 * ones. LoadDxf reads the drawing and hands its elements to the overrides; texts and block inserts
 * are passed over.
 */
#include "qvcommon/dxf/importdxfentities.h"

#include "qvcommon/dxf/dxfimportmngr.h"

namespace {

// A closed chain has three corners and its beginning once more.
constexpr std::size_t smallestClosed = 4;

class CImportDxfEntities : public CQvDxfImportMngr
{
public:
    using CQvDxfImportMngr::CQvDxfImportMngr;

    DxfChains chains;

protected:
    CQvError ImportAreaEntity(const CQvDxfAreaEntity& area) override { return AddClosed(area.points); }
    CQvError ImportHatchEntity(const CQvDxfHatchEntity& hatch) override { return AddClosed(hatch.outline); }
    CQvError ImportTextEntity(const CQvDxfTextEntity&) override { return {}; }
    CQvError ImportBlockInsertEntity(const CQvDxfBlockInsertEntity&) override { return {}; }
    CQvError ImportPolylineEntity(const CQvDxfPolylineEntity& line) override
    {
        const QvPoints3& points = line.points;
        // Ends have to agree exactly in plan; heights are not compared.
        const bool isClosed = points.size() >= smallestClosed && points.front().x == points.back().x &&
                              points.front().y == points.back().y;
        (isClosed ? chains.closed : chains.open).push_back(points);
        return {};
    }

private:
    CQvError AddClosed(const QvPoints3& points)
    {
        // Surfaces count as closed without a look at their ends; shorter ones are dropped.
        if (points.size() >= smallestClosed)
            chains.closed.push_back(points);
        return {};
    }
};

} // namespace

qv::Result<DxfChains> ImportDxfEntities(const std::filesystem::path& file, qv::DxfAxes axes)
{
    CImportDxfEntities reader(file, axes);
    CQvError error = reader.LoadDxf();
    // Chains read before an error are handed over with it.
    return {std::move(reader.chains), std::move(error)};
}
