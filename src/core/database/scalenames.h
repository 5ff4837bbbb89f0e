// How data files call the scales of the map: "NMW500", or "NMW500-K1" with the older code registers.
#pragma once

#include <string>
#include <string_view>

// Empty for a scale that registers do not know; see JobData::mapScale.
std::string_view SheetScaleName(int mapScale, int registerVersion);
// The scale bit of a denominator that registers know ("500"), else 0.
int ScaleBitFromText(std::string_view denominator);
// The name in the form that goes with the register; any other text stays.
std::string NormalizeScaleName(std::string_view name, int registerVersion);
// Likewise for the value in an option line of a file, "Skala=NMW500".
std::string NormalizeFileOption(std::string_view line, int registerVersion);
