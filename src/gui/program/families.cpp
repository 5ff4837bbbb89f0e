/*
 * Connects the windows of the program with its commands: a single call lets each family register
 * itself on the workplace it is given. CTesseraApp makes this call in its constructor, after its
 * own file commands and before it listens to the document. A new family needs its header and one
 * more call here.
 */
#include "gui/program/families.h"

#include "gui/centre/centreexchange.h"
#include "gui/editing/division/divideareadlg.h"
#include "gui/editing/division/divideobjectdlg.h"
#include "gui/editing/lists/changeobjectcode.h"
#include "gui/editing/lists/checkobjsdefdlg.h"
#include "gui/editing/lists/gmultieditobj.h"
#include "gui/editing/lists/objectstates.h"
#include "gui/editing/lists/saveselecteddlg.h"
#include "gui/editing/merge/mergeobjectdlg.h"
#include "gui/editing/points/boundarydlg.h"
#include "gui/editing/record/record.h"
#include "gui/exchange/dxfcommands.h"
#include "gui/fieldbook/greadregisterfile.h"
#include "gui/measuring/graphinfo.h"
#include "gui/methods/methods.h"
#include "gui/network/networkdlg.h"
#include "gui/printing/printparamdlg.h"
#include "gui/rasters/rastercommands.h"
#include "gui/register/gvisibilityobjects.h"
#include "gui/settlement/accountparamdlg.h"
#include "gui/sheets/sheetcommands.h"
#include "gui/shell/configuration.h"
#include "gui/shell/documentdrawing.h"
#include "gui/shell/getcoord.h"
#include "gui/shell/gridcrosslabels.h"
#include "gui/shell/help.h"
#include "gui/shell/mapcommands.h"
#include "gui/shell/updatecheck.h"
#include "gui/shell/workplace.h"
#include "gui/transformation/transformationcommands.h"

// The workplace must outlive the handlers: those of RegisterPrinting, for one, keep a reference to
// it and use it when the command runs.
void qv::RegisterFamilies(Workplace& place)
{
    // This one takes the command table and the view, not the whole workplace.
    RegisterMapCommands(place.Commands(), place.View());
    CGetCoord::Serve(place.Document(), place.View());
    RegisterConfiguration(place);
    RegisterHelp(place);
    RegisterUpdateCheck(place);
    RegisterDrawingCommands(place);
    RegisterGridCrossLabels(place);
    RegisterRecord(place);
    RegisterObjectStates(place);
    RegisterMultiEditObj(place);
    RegisterObjectAnalysis(place);
    RegisterCodeChange(place);
    RegisterMeasuring(place);
    // Print opens CPrintParamDlg and PrintSetup the page dialog; both work on the same page.
    RegisterPrinting(place);
    RegisterObjectVisibility(place);
    RegisterBoundaryPoints(place);
    RegisterObjectDivision(place);
    RegisterAreaDivision(place);
    RegisterObjectExport(place);
    RegisterVersionMerge(place);
    RegisterFieldBook(place);
    RegisterNetwork(place);
    RegisterMethods(place);
    RegisterSheetCommands(place);
    RegisterTransformation(place);
    RegisterSettlement(place);
    RegisterDxfCommands(place);
    RegisterCentreExchange(place);
    RegisterRasters(place);
}
