// What the user set for drawing, entry and export. Kept between runs under the names given in the table of the
// source file.
#pragma once

#include "qvcommon/base/colour.h"

#include <filesystem>

namespace qv {
class Settings;
}

struct DocumentSettings
{
    int erasedDigitsX = -1; // digits of the last coordinate that an entry leaves out; -1: off
    int erasedDigitsY = -1;
    bool createBackup = true;

    bool showLineWidths = false;
    bool showPointCoordinates = false;
    bool showInvisibleEdges = false;
    bool showTransparentObjects = false;
    bool showTransparentLabels = false;
    bool showPointNames = false; // in place of the labels of points
    double pointNameHeight = 1.8;
    bool editsLabelsUnasked = false; // while points show names; only for this run
    bool highImageQuality = false;

    bool fullPrecisionInExports = true;
    qv::Colour markColour{0x00FFFF};
    qv::Colour auxiliaryMarkColour{0xFFFF00};
    double checkPrecision = 0.1;
    int coordinateDecimals = 2;
    int heightDecimals = 2;
    int angleDecimals = 4;
    int autoSaveMinutes = 10; // 0: never

    std::filesystem::path jobsFolder;

    static DocumentSettings Load(const qv::Settings& store);
    // Nothing else: the user may have changed the rest in another running program.
    void SaveChanges(const DocumentSettings& before, qv::Settings& store) const;
};
