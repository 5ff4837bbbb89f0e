// Hausbrandt's correction: what common points miss after a transformation is spread over all other points, weighted
// by the inverse square of the distance.
#pragma once

#include "qvcommon/base/qvpoint.h"

#include <filesystem>
#include <span>
#include <string>
#include <string_view>
#include <vector>

class CQvHausbrandt
{
public:
    struct CParams
    {
        CQvPoint2 point; // in the target system
        CQvPoint2 correction;
        std::string name;
    };
    struct CUsrNameFileName
    {
        std::string userName;
        std::string fileName;
    };

    // Changes nothing.
    CQvHausbrandt() = default;
    explicit CQvHausbrandt(std::vector<CParams> params) : params_(std::move(params)) {}
    // Correction i belongs to point i.
    CQvHausbrandt(std::span<const CQvPoint2> points, std::span<const CQvPoint2> corrections);

    // The parameter files that an INI file offers for a transformation; none when it offers none.
    static std::vector<CUsrNameFileName> LoadParamFileArr(const std::filesystem::path& iniFile,
                                                          std::string_view transformation);

    bool IsEmpty() const { return params_.empty(); }
    const std::vector<CParams>& GetParams() const { return params_; }

    CQvPoint2 HausbrandtProcedure(CQvPoint2 point) const;
    // Corrects all points in place.
    void HausbrandtProcedure(std::span<CQvPoint2> points) const;

private:
    void CorrectBlock(std::span<CQvPoint2> points) const;

    std::vector<CParams> params_;
};
