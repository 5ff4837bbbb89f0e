// Lets the user choose placed rasters from a folder: those over a point, those that meet a window, or all.
#pragma once

#include "qvcommon/geometry/qvrect.h"
#include "qvimage/codecs/rasterdescriptions.h"

#include <optional>

class QWidget;

// The derived class asks on its map.
class CQvRasterManager
{
public:
    virtual ~CQvRasterManager() = default;

    // True when the user chose some; they stay until the next choice.
    bool Start(const std::filesystem::path& folder, QWidget* parent = nullptr);
    const std::vector<CDBTImageDescription>& GetRasters() const { return chosen_; }
    static int GetOrientationByMirrorAndRotation(int rotation, int mirror)
    {
        return qv::GetOrientationByMirrorAndRotation(rotation, mirror);
    }

protected:
    virtual std::optional<CQvPoint2> PickPoint() = 0;
    virtual std::optional<CQvRect> PickWindow() = 0;
    // The user chose another folder.
    virtual void SetRasterFolder(const std::filesystem::path& folder) = 0;

private:
    std::vector<CDBTImageDescription> chosen_;
};
