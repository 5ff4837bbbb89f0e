/*
 * Describes the menus, the toolbars and the wording of the commands as constant tables, from which
 * CommandTable makes actions, menus and buttons. A row ties a command to its menu path, text,
 * shortcut, icon and tip, and the order of the rows is the order in the menus. The toolbars list
 * commands alone, so a button takes its text, picture and state from the action made from the
 * command's row. WhyDisabled stands beside the tables and answers with a fixed sentence, without
 * looking at the state of the program.
 */
#include "gui/shell/commands.h"

namespace {

// FillMenus finds a menu by the exact text of its path, mnemonic included. A row with another
// spelling, even with the ampersand moved, would open a second menu beside the first. The bar
// shows the menus in the order in which the rows first name them, not in the order of these
// constants.
constexpr QStringView file = u"&Plik";
// The row for zooming in is tied to AddAction by its shortcut: exactly Ctrl++ gets Ctrl+= as a
// second key, so another text in the row loses both.
constexpr QStringView view = u"&Widok";
// The mnemonic is the R because W belongs to the view menu. The nine menus of the bar use P, W, R,
// E, I, N, O, S and C; a letter used twice would no longer open its menu directly.
constexpr QStringView entry = u"Wp&rowadzanie";
// Must stay, letter for letter, the first part of the four submenu paths below. Otherwise their
// submenus would hang under another menu of the bar.
constexpr QStringView edit = u"&Edycja";
// The slash parts the menu of the bar from its submenu: cut at position 7, this path gives &Edycja
// and Poprawa &etapu pracy geodezyjnej. Only the first slash counts, so a third level cannot be
// written this way; a second slash would show in the title.
constexpr QStringView stage = u"&Edycja/Poprawa &etapu pracy geodezyjnej";
// A submenu appears where the first row names it, here after the rows of the stage. Later rows
// with the same path join it there, wherever they stand in the table.
constexpr QStringView mapLabels = u"&Edycja/Redakcja opisów tylko na &mapie";
constexpr QStringView labels = u"&Edycja/Redakcja op&isów";
// The rows of RotateToFrame and RotateAlongLine stand among those of this submenu but carry the
// empty path, so FillMenus passes over them. Their actions exist all the same and can be had from
// GetAction.
constexpr QStringView symbols = u"&Edycja/Redakcja s&ymboli";
constexpr QStringView info = u"&Info";
constexpr QStringView tools = u"&Narzędzia";
// Plain entries and submenus mix here: one entry, the two submenus below, then four more entries,
// just as the rows follow each other.
constexpr QStringView computations = u"&Obliczenia";
constexpr QStringView sideLengths = u"&Obliczenia/&Czołówki";
constexpr QStringView stakeOut = u"&Obliczenia/&Elementy wyniesienia";
// The row of EndSelection writes Esc after a tab in its text. The menu then shows the key in the
// shortcut column, while the action itself claims no shortcut, as that field is empty.
constexpr QStringView picking = u"W&skazywanie";
constexpr QStringView help = u"Pomo&c";
// In the context menu of the map, and only there.
constexpr QStringView onlyOnMap;

// Makes the row of a separator. The menu has to be named, since FillMenus adds the line to the end
// of that menu as filled so far; a Line therefore belongs between the rows it parts. With
// Command::None the row gets no action.
constexpr CommandRow Line(QStringView menu)
{
    return {Command::None, menu, {}, {}, {}, {}};
}

// clang-format off
constexpr CommandRow rows[] = {
    {Command::NewJob, file, u"&Nowy", u"Ctrl+N", u"new", u"Nowa robota"},
    {Command::OpenJob, file, u"&Otwórz...", u"Ctrl+O", u"open", u"Otwórz robotę"},
    {Command::SaveJob, file, u"&Zapisz", u"Ctrl+S", u"save", u"Zapisz robotę"},
    {Command::SaveJobAs, file, u"Z&apisz jako...", u"", u"", u"Zapisz robotę pod nową nazwą"},
    Line(file),
    {Command::Import, file, u"&Import...", u"", u"import", u"Import obiektów z pliku"},
    {Command::Export, file, u"&Eksport...", u"", u"export", u"Eksportuj wybrane obiekty"},
    Line(file),
    {Command::ExportForCentre, file, u"Eksport dla OD&GiK...", u"", u"handover", u"Przygotuj paczkę zmian dla ośrodka"},
    {Command::UpdateMap, file, u"Aktualizacja &mapy danymi z ODGiK", u"", u"update", u"Pobierz zmiany z ośrodka i scal je z mapą"},
    Line(file),
    {Command::ImportDxf, file, u"Import D&XF...", u"", u"", u"Import rysunku DXF"},
    {Command::ExportDxf, file, u"Eks&port DXF...", u"", u"", u"Eksport mapy do pliku DXF"},
    Line(file),
    {Command::Rasters, file, u"&Rastry...", u"", u"raster", u"Zarządzanie rastrami"},
    Line(file),
    {Command::PrintSetup, file, u"&Ustawienia wydruku...", u"", u"", u"Drukarka i papier"},
    {Command::Print, file, u"&Drukuj...", u"Ctrl+P", u"print", u"Drukuj mapę"},
    Line(file),
    {Command::Configuration, file, u"Kon&figuracja...", u"", u"settings", u"Konfiguracja roboty i programu"},
    Line(file),
    {Command::Exit, file, u"Za&kończ", u"Ctrl+Q", u"", u"Zakończ pracę z programem"},

    {Command::ZoomIn, view, u"Po&większ", u"Ctrl++", u"zoom-in", u"Powiększ"},
    {Command::ZoomOut, view, u"Po&mniejsz", u"Ctrl+-", u"zoom-out", u"Pomniejsz"},
    {Command::ZoomWindow, view, u"&Okno", u"", u"zoom-window", u"Powiększ wskazane okno"},
    {Command::ZoomAll, view, u"&Zakres", u"Ctrl+0", u"zoom-all", u"Pokaż całą mapę"},
    {Command::PreviousView, view, u"&Poprzedni", u"", u"zoom-previous", u"Poprzedni widok"},
    {Command::Pan, view, u"P&rzesuń", u"", u"pan", u"Przesuń mapę"},
    Line(view),
    {Command::ColourChanges, view, u"&Koloruj zmiany", u"F4", u"", u"Koloruj obiekty nowe, zmienione i usunięte"},
    {Command::Transparency, view, u"Prz&ezroczyste", u"F6", u"", u"Rysuj obiekty i opisy jako przezroczyste"},
    {Command::PointNames, view, u"&Nazwy punktów", u"F7", u"", u"Pokaż nazwy obiektów punktowych zamiast ich opisów"},

    {Command::NewObject, entry, u"Według &kodu...", u"", u"new-object", u"Nowy obiekt wybranego kodu"},
    Line(entry),
    {Command::RectangularMethod, entry, u"Metoda &domiarów prostokątnych...", u"", u"offsets", u"Punkty z domiarów prostokątnych"},
    {Command::PolarMethod, entry, u"Metoda &biegunowa...", u"", u"polar", u"Punkty z kątów i odległości"},
    {Command::LinearIntersection, entry, u"Metoda &wcięć liniowych...", u"", u"distances", u"Punkty z dwóch odległości"},
    {Command::LineIntersection, entry, u"Z &przecięcia...", u"", u"intersection", u"Punkt przecięcia dwóch prostych"},
    {Command::OutlineMethod, entry, u"&Obrys...", u"", u"outline", u"Krawędzie drogi, rowu lub muru z jednej linii i szerokości"},
    Line(entry),
    {Command::FreeIntersection, entry, u"Wcięcie dowo&lne...", u"", u"", u"Wcięcie dowolne"},
    {Command::Traverses, entry, u"&Ciągi poligonowe...", u"", u"", u"Wyrównanie ciągów poligonowych"},
    {Command::NetworkAdjustment, entry, u"Ścisłe wyrów&nanie poziomej sieci geodezyjnej...", u"", u"", u"Ścisłe wyrównanie sieci"},
    {Command::FieldBook, entry, u"Po&miar tachimetryczny...", u"", u"tachymeter", u"Wczytaj dziennik pomiaru tachimetrycznego"},
    Line(entry),
    {Command::CurrentSheet, entry, u"Bieżąca &systematyka...", u"", u"", u"Ustawienie bieżącej jednostki ewidencyjnej, obrębu i arkusza ewidencyjnego"},

    {Command::EditObject, edit, u"&Zmień obiekt...", u"", u"edit-object", u"Zmień wskazany obiekt"},
    {Command::ObjectList, edit, u"&Przeglądanie, edycja i wykazy obiektów...", u"", u"object-list", u"Przeglądaj i zmieniaj wiele obiektów"},
    {Command::ChangeCode, edit, u"Zmień &kod obiektów...", u"", u"change-code", u"Zmień kod wybranych obiektów"},
    Line(edit),
    {Command::AddPoints, edit, u"&Dodaj punkty", u"", u"add-points", u"Dodaj punkty do obiektu"},
    {Command::RemovePoint, edit, u"&Odejmij punkt", u"", u"remove-point", u"Odejmij punkt od obiektu"},
    {Command::DivideByArea, edit, u"Dzielenie &wg powierzchni...", u"", u"", u"Podziel obszar według powierzchni"},
    {Command::DivideObject, edit, u"Dziel o&biekt", u"", u"divide", u"Podziel obiekt linią"},
    Line(edit),
    {Command::RemoveObject, edit, u"&Usuń obiekt...", u"", u"remove-object", u"Usuń obiekt z mapy; ośrodek dowie się o tym"},
    {Command::EraseObject, edit, u"K&asuj obiekt...", u"", u"erase-object", u"Skasuj obiekt wprowadzony w tej robocie"},
    {Command::RestoreObjects, edit, u"Przywróć u&sunięte obiekty...", u"", u"", u"Przywróć usunięte obiekty"},
    Line(edit),
    {Command::CorrectStage, stage, u"Poprawa &etapu pracy geodezyjnej", u"", u"", u"Tryb poprawy odrzuconego etapu"},
    {Command::AddToStage, stage, u"&Dodaj do zbioru obiektów poprawianego etapu pracy geodezyjnej...", u"", u"", u"Dodaj obiekty do poprawianego etapu"},
    {Command::DropFromStage, stage, u"&Wyłącz ze zbioru obiektów poprawianego etapu pracy geodezyjnej...", u"", u"", u"Wyłącz obiekty z poprawianego etapu"},
    {Command::MarkUnchanged, stage, u"&Oznacz obiekty jako niezmodyfikowane...", u"", u"", u"Oznacz obiekty jako niezmodyfikowane"},
    {Command::MoveMapLabel, mapLabels, u"&Przesuń opis tylko na mapie", u"", u"map-label-move", u"Przesuń opis tylko na mapie"},
    {Command::RotateMapLabel, mapLabels, u"&Obróć opis tylko na mapie", u"", u"map-label-rotate", u"Obróć opis tylko na mapie"},
    {Command::CopyMapLabel, mapLabels, u"&Kopiuj opis tylko na mapie", u"", u"map-label-copy", u"Kopiuj opis tylko na mapie"},
    {Command::DeleteMapLabel, mapLabels, u"&Usuń opis tylko na mapie", u"", u"map-label-delete", u"Usuń opis tylko na mapie"},
    {Command::ResetMapLabels, mapLabels, u"Przywróć &redakcję wszystkim opisom", u"", u"map-label-reset", u"Przywróć redakcję wszystkim opisom"},
    {Command::MoveLabel, labels, u"&Przesuń opis", u"", u"label-move", u"Przesuń opis"},
    {Command::RotateLabel, labels, u"&Obróć opis", u"", u"label-rotate", u"Obróć opis"},
    {Command::CopyLabel, labels, u"&Kopiuj opis", u"", u"label-copy", u"Kopiuj opis"},
    {Command::DeleteLabel, labels, u"&Usuń opis", u"", u"label-delete", u"Usuń opis"},
    {Command::PlaceLabels, labels, u"&Wyznacz opisy", u"", u"label-reset", u"Wyznacz opisy na nowo"},
    {Command::RotateSymbol, symbols, u"Obróć &symbol", u"", u"symbol-rotate", u"Obróć symbol"},
    {Command::RotateToFrame, onlyOnMap, u"do &Ramki", u"", u"", u"Ustaw zgodnie z ramką"},
    {Command::RotateAlongLine, onlyOnMap, u"wzdłuż &Linii", u"", u"", u"Ustaw wzdłuż wskazanego odcinka"},
    {Command::DeleteSymbol, symbols, u"Usuń sy&mbol", u"", u"symbol-delete", u"Usuń symbol"},
    {Command::PlaceSymbols, symbols, u"Wy&znacz symbole", u"", u"symbol-reset", u"Wyznacz symbole na nowo"},

    {Command::ObjectInfo, info, u"&O obiekcie...", u"", u"object-info", u"Pokaż dane wskazanego obiektu"},
    {Command::MapInfo, info, u"O &mapie...", u"", u"", u"Zawartość mapy"},
    {Command::SheetEmblem, info, u"&Godło sekcji mapy...", u"", u"", u"Godło sekcji we wskazanym miejscu"},
    {Command::SegregationUnit, info, u"&Jednostka segregująca...", u"", u"", u"Jednostka segregująca we wskazanym miejscu"},
    {Command::Coordinates, info, u"W&spółrzędne...", u"", u"coordinates", u"Współrzędne wskazanych punktów"},

    {Command::ObjectVisibility, tools, u"&Widoczność obiektów...", u"", u"visibility", u"Widoczność i kolory obiektów na mapie"},
    {Command::DxfLayers, tools, u"Warstwy D&XF", u"", u"", u"Warstwy wczytanych rysunków"},
    {Command::RemoveMarks, tools, u"&Usuń zaznaczenie", u"", u"remove-marks", u"Usuń zaznaczenie z mapy"},
    Line(tools),
    {Command::AnalyseObjects, tools, u"&Analiza obiektów", u"", u"analysis", u"Sprawdź obiekty według standardu"},
    {Command::CheckStructure, tools, u"&Kontrola struktur...", u"", u"structure", u"Sprawdź, czy granice do siebie pasują"},
    {Command::SettleAreas, tools, u"&Rozliczanie obiektów powierzchniowych...", u"", u"settlement", u"Rozlicz powierzchnie działek, użytków i konturów"},
    {Command::CompareCoordinates, tools, u"&Porównaj współrzędne...", u"", u"compare", u"Porównaj współrzędne punktów"},
    Line(tools),
    {Command::SheetFrame, tools, u"&Obrys sekcji mapy...", u"", u"frame", u"Wstaw obrys sekcji mapy"},
    {Command::EraseSheetFrame, tools, u"W&ymaż obrys sekcji mapy", u"", u"frame-erase", u"Wymaż obrys sekcji mapy"},
    {Command::GridCrossLabels, tools, u"Wstaw/usuń opis krzyża &siatki", u"", u"grid-cross", u"Opisz krzyż siatki albo usuń jego opis"},

    {Command::TransformCoordinates, computations, u"&Transformacja współrzędnych...", u"", u"", u"Przelicz współrzędne między układami"},
    {Command::InsertSideLengths, sideLengths, u"&Wstaw", u"", u"lengths-insert", u"Wstaw czołówki obiektów"},
    {Command::RemoveSideLengths, sideLengths, u"&Usuń", u"", u"lengths-remove", u"Usuń czołówki obiektów"},
    {Command::RemoveAllSideLengths, sideLengths, u"U&suń wszystkie", u"", u"lengths-clear", u"Usuń wszystkie czołówki"},
    {Command::StakeOutRectangular, stakeOut, u"Metoda &domiarów prostokątnych", u"", u"stake-offsets", u"Domiary do wyniesienia punktów"},
    {Command::StakeOutPolar, stakeOut, u"Metoda &biegunowa", u"", u"stake-polar", u"Kąty i odległości do wyniesienia punktów"},
    {Command::FrameIntersections, computations, u"P&rzecięcia z ramką...", u"", u"", u"Przecięcia obiektów z ramką sekcji"},
    {Command::AzimuthDistanceAngle, computations, u"&Azymut, odległość, kąt...", u"", u"", u"Azymut, odległość i kąt ze współrzędnych"},
    {Command::Length, computations, u"&Długość...", u"", u"length", u"Zmierz długość"},
    {Command::Area, computations, u"&Powierzchnia...", u"", u"area", u"Zmierz powierzchnię"},

    {Command::PickXY, picking, u"Wskaż &XY", u"", u"pick-xy", u"Wskaż współrzędne punktu graficznie"},
    {Command::PickPoint, picking, u"Pu&nkt", u"", u"pick-point", u"Wskaż punkt"},
    {Command::PickNearest, picking, u"&Bliski", u"", u"pick-nearest", u"Wskazanie punktu bliskiego"},
    {Command::PickEnd, picking, u"&Koniec", u"", u"pick-end", u"Wskazanie punktu końcowego"},
    {Command::PickIntersection, picking, u"Prze&cięcie", u"", u"pick-intersection", u"Wskazanie punktu przecięcia"},
    {Command::PickCentre, picking, u"Centr&um", u"", u"pick-centre", u"Wskazanie środka łuku lub okręgu"},
    {Command::EnterXY, picking, u"&Podaj XY", u"", u"enter-xy", u"Podaj współrzędne punktu"},
    Line(picking),
    {Command::SelectSingle, picking, u"Wybierz Poje&dynczo", u"", u"", u"Wybieraj obiekty pojedynczo"},
    {Command::SelectWindow, picking, u"W&ybierz Oknem", u"", u"", u"Wybieraj obiekty oknem"},
    {Command::EndSelection, picking, u"&Zakończ wybór\tEsc", u"", u"", u"Zakończ wybór (Esc)"},

    {Command::HelpTopics, help, u"&Tematy pomocy", u"F1", u"help", u"Pomoc programu"},
    {Command::News, help, u"&Nowości i zmiany", u"", u"", u"Co zmieniło się w programie"},
    {Command::Extras, help, u"&Dodatki", u"", u"", u"Opis dodatków"},
    {Command::CheckForUpdate, help, u"Spr&awdź dostępność aktualizacji...", u"", u"", u"Sprawdź, czy jest nowsza wersja"},
    Line(help),
    {Command::About, help, u"&O programie...", u"", u"", u"Wersja i prawa"},
};

using enum Command;

// None ends a group, so these nine entries give six buttons in four groups. A command listed in a
// bar needs a row above, or GetAction finds no action for it. The row should name an icon too, as
// those of all commands in these bars do; a button without one shows its text.
constexpr Command fileBar[] = {NewJob, OpenJob, SaveJob, None, Rasters, None, Configuration, None, Print};
// The three rows of the view menu with function keys have no icon and no button here; they are
// reached by menu or key.
constexpr Command viewBar[] = {ZoomIn, ZoomOut, ZoomWindow, ZoomAll, PreviousView, None, Pan};
// A bar need not follow a menu: Import stands in the file menu but has its button here, beside the
// field book.
constexpr Command entryBar[] = {NewObject, RectangularMethod, PolarMethod, LinearIntersection, OutlineMethod, None, Import, FieldBook};
// RemoveObject and EraseObject are not the same: by their tips, the first takes an object off the
// map and the centre learns of it, the second erases one that was entered in this job.
constexpr Command editBar[] = {EditObject, ChangeCode, RemoveObject, EraseObject, ObjectList, None, AddPoints, RemovePoint, None, DivideObject};
// Has the same shape as the next bar but other commands, which by their tips change a label on the
// map only. Writing MoveLabel for MoveMapLabel would compile and give a button for the wrong kind
// of editing.
constexpr Command mapLabelBar[] = {MoveMapLabel, RotateMapLabel, CopyMapLabel, None, DeleteMapLabel, ResetMapLabels};
constexpr Command labelBar[] = {MoveLabel, RotateLabel, CopyLabel, None, DeleteLabel, PlaceLabels};
// RotateToFrame and RotateAlongLine are left out: they have no icon and are meant for the time
// while something is being turned.
constexpr Command symbolBar[] = {RotateSymbol, None, DeleteSymbol, PlaceSymbols};
// Length and Area come from the menu of computations and share a group with Coordinates from the
// info menu.
constexpr Command infoBar[] = {ObjectInfo, None, Length, Area, Coordinates};
// Three lines part the nine buttons into visibility, marks, checks of the objects, and the frame
// and grid of the sheet.
constexpr Command toolBar[] = {ObjectVisibility, None, RemoveMarks, None, AnalyseObjects, CheckStructure, SettleAreas, CompareCoordinates, None, SheetFrame, EraseSheetFrame, GridCrossLabels};
// The menu keeps these commands in two submenus; here the line between the groups stands for that
// border.
constexpr Command computationBar[] = {InsertSideLengths, RemoveSideLengths, RemoveAllSideLengths, None, StakeOutRectangular, StakeOutPolar};
// These seven share one sentence in WhyDisabled. A new way of picking has to be added there as
// well, or its tooltip gives no reason while it is disabled.
constexpr Command pickBar[] = {PickXY, PickPoint, PickNearest, PickEnd, PickIntersection, PickCentre, EnterXY};

// A row keeps only a span over its list of commands, so the lists are arrays of their own that
// live as long as the program. The first text is the key in the settings: another key would no
// longer match what is stored under the old one.
constexpr ToolbarRow toolbars[] = {
    {u"files", u"Pliki", fileBar},
    {u"view", u"Widok", viewBar},
    {u"entry", u"Wprowadzanie", entryBar},
    {u"edit", u"Edycja", editBar},
    {u"mapLabels", u"Redakcja opisów tylko na mapie", mapLabelBar},
    {u"labels", u"Redakcja opisów", labelBar},
    {u"symbols", u"Redakcja symboli", symbolBar},
    {u"info", u"Info", infoBar},
    {u"tools", u"Narzędzia", toolBar},
    {u"computations", u"Obliczenia", computationBar},
    {u"picks", u"Lokalizacja", pickBar},
};
// clang-format on

} // namespace

// The separators are included, so whoever makes actions from the rows must skip Command::None. A
// command may have only one row, since CommandTable stores its entries by command and a second row
// would replace the entry of the first.
std::span<const CommandRow> CommandRows()
{
    return rows;
}
// A row serves one call of FillToolbar, which adds buttons and lines only. Setting the name and
// the title on the bar is left to the caller.
std::span<const ToolbarRow> ToolbarRows()
{
    return toolbars;
}

// ToolTipOf asks for the sentence in either state and drops it while the action is enabled. A
// disabled PreviousView thus shows its tip and, on a second line, "Nie ma poprzedniego widoku";
// once enabled it shows the tip alone.
QStringView WhyDisabled(Command command)
{
    // The bare names come from the using enum in the unnamed namespace above, which reaches to
    // here.
    switch (command) {
    // The windows meant are those of other than file commands: by the rule at IsFileCommand, a
    // running export alone does not keep these two from being chosen.
    case NewJob:
    case OpenJob:
        return u"Najpierw zamknij okna otwartych poleceń";
    case UpdateMap:
    case MarkUnchanged:
        return u"Robota nie jest powiązana z ośrodkiem";
    case CorrectStage:
    case AddToStage:
    case DropFromStage:
        return u"Ośrodek nie odrzucił żadnego etapu tej pracy";
    case PreviousView:
        return u"Nie ma poprzedniego widoku";
    case News:
    case Extras:
        return u"Tego dokumentu nie ma w katalogu programu";
    case CheckForUpdate:
        return u"Nie ustawiono adresu aktualizacji";
    case PickXY:
    case PickPoint:
    case PickNearest:
    case PickEnd:
    case PickIntersection:
    case PickCentre:
    case EnterXY:
        return u"Dostępne podczas wskazywania punktów na mapie";
    case SelectSingle:
    case SelectWindow:
    case EndSelection:
        return u"Dostępne podczas wskazywania obiektów na mapie";
    default:
        // Commands without a sentence of their own, such as ExportForCentre, end here. ToolTipOf
        // then leaves the second line out even while the command is disabled.
        return {};
    }
}
