// How DXF files write angles, colours and line widths.
#pragma once

#include "qvcommon/base/colour.h"

// Degrees counter-clockwise from the right, to azimuths and back. Any finite number of turns is taken off.
double Deg2Rad(double degrees);
double Rad2Deg(double azimuth);

// What masks are written in. Programs that draw pure white in black, so that it is seen on white paper, leave this one.
inline constexpr int DxfPaperWhite = 0xFEFEFE;

// Files from 2004 on hold colours as 0x00RRGGBB, others as an index of a fixed palette.
int ChangeColorRGB(qv::Colour colour);
qv::Colour ChangeColorRGB(int trueColour);
// InheritedColour for an index that stands for no colour.
qv::Colour QVAcadColor2RGB(int index);
// The index of the nearest colour; 256 for that of the layer.
int QVGetCadColor(qv::Colour colour);

// Hundredths of a millimetre, of the few widths that drawings know; -1 for that of the layer.
int GetLineWidth2Dxf(double millimetres);
