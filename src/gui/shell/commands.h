// Every command of the program by its number. Numbers are kept, since settings and toolbars refer to them.
#pragma once

#include <QString>

#include <span>

enum class Command : int
{
    None = 0,

    NewJob = 57600,
    OpenJob = 57601,
    SaveJob = 57603,
    SaveJobAs = 57604,
    Import = 32795,
    Export = 32833,
    ImportDxf = 32933,
    ExportDxf = 32974,
    UpdateMap = 32954,
    ExportForCentre = 32959,
    Rasters = 32875,
    PrintSetup = 57606,
    Print = 57607,
    Configuration = 32805,
    Exit = 57665,

    ZoomIn = 32771,
    ZoomOut = 32772,
    Pan = 32773,
    ZoomWindow = 32774,
    ZoomAll = 32775,
    PreviousView = 32776,
    ColourChanges = 32982,
    PointNames = 33000,
    Transparency = 33016,

    NewObject = 32781,
    RectangularMethod = 32785,
    PolarMethod = 32782,
    LinearIntersection = 32786,
    LineIntersection = 32914,
    OutlineMethod = 32859,
    FreeIntersection = 32910,
    Traverses = 32909,
    NetworkAdjustment = 32874,
    FieldBook = 32793,
    CurrentSheet = 32801,

    EditObject = 32797,
    ObjectList = 32798,
    ChangeCode = 33018,
    AddPoints = 32799,
    RemovePoint = 32800,
    DivideByArea = 32854,
    DivideObject = 32886,
    RemoveObject = 32829,
    EraseObject = 32878,
    RestoreObjects = 32977,
    CorrectStage = 32969,
    AddToStage = 32971,
    DropFromStage = 32972,
    MarkUnchanged = 32970,
    MoveMapLabel = 32960,
    RotateMapLabel = 32961,
    CopyMapLabel = 32962,
    DeleteMapLabel = 32968,
    ResetMapLabels = 32966,
    MoveLabel = 32896,
    RotateLabel = 32895,
    CopyLabel = 32894,
    DeleteLabel = 32893,
    PlaceLabels = 32902,
    RotateSymbol = 32935,
    RotateToFrame = 32975, // while a label or symbol is being turned
    RotateAlongLine = 32976,
    DeleteSymbol = 32937,
    PlaceSymbols = 32939,

    ObjectInfo = 32796,
    MapInfo = 32953,
    SheetEmblem = 32842,
    SegregationUnit = 32843,
    Coordinates = 32821,

    ObjectVisibility = 32791,
    DxfLayers = 32943,
    RemoveMarks = 32827,
    AnalyseObjects = 32830,
    CheckStructure = 32803,
    SettleAreas = 32887,
    CompareCoordinates = 32916,
    SheetFrame = 32844,
    EraseSheetFrame = 32845,
    GridCrossLabels = 33017,
    TransformCoordinates = 32846,

    InsertSideLengths = 32794,
    RemoveSideLengths = 32802,
    RemoveAllSideLengths = 32828,
    StakeOutRectangular = 32850,
    StakeOutPolar = 32849,
    FrameIntersections = 32906,
    AzimuthDistanceAngle = 32912,
    Length = 32819,
    Area = 32804,

    PickXY = 33014,
    PickPoint = 32807,
    PickNearest = 32812,
    PickEnd = 32811,
    PickIntersection = 32813,
    PickCentre = 32985,
    EnterXY = 32840,
    SelectSingle = 32815,
    SelectWindow = 32816,
    EndSelection = 32792,

    HelpTopics = 57667,
    News = 32951,
    Extras = 32952,
    CheckForUpdate = 32925,
    About = 57664,
};

constexpr Command RecentJob(int position)
{
    return static_cast<Command>(57616 + position);
}
constexpr int RecentJobs = 4;

// Opening and creating jobs stays possible while only such commands run. The export is one, since it may wait long for
// an answer of the centre, and ends with its job.
constexpr bool IsFileCommand(Command command)
{
    const int number = static_cast<int>(command);
    return command == Command::NewJob || command == Command::OpenJob || command == Command::ExportForCentre ||
           (number >= 57616 && number <= 57631);
}

struct CommandRow
{
    Command command;      // None: a line between groups
    QStringView menu;     // "Menu/Submenu"
    QStringView text;     // with its mnemonic
    QStringView shortcut; // as the platform writes it
    QStringView icon;     // a picture of resources/icons
    QStringView tip;      // what the status bar and the toolbar say
};

// In the order of the menus.
std::span<const CommandRow> CommandRows();

// What must change before a disabled command can be chosen; empty for a command that never waits.
QStringView WhyDisabled(Command command);

struct ToolbarRow
{
    QStringView name; // kept in the settings
    QStringView title;
    std::span<const Command> commands; // None: a line between groups
};

std::span<const ToolbarRow> ToolbarRows();
