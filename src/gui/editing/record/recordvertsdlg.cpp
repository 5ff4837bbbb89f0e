/*
 * Runs the list page for editing the vertices of a line or area: it builds the controls, fills the
 * list and keeps boxes and buttons in step with the selection. The vertices live in vertices_;
 * commands change them there, and its listener brings each change back through RowsChanged, which
 * redraws the list. A selection takes the other way, through SelectionChanged into vertices_ as
 * the current row, then on to ShowMarks and UpdateButtons. ShowCode has to run before rows are
 * shown, since the columns and the entries of the boxes depend on the object's code.
 */
#include "gui/editing/record/recordvertsdlg.h"

#include "gui/editing/record/vertexlistctrl.h"
#include "gui/shell/services/recordmoredlg.h"
#include "qvcommon/text/qttext.h"

#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QGridLayout>
#include <QHBoxLayout>
#include <QLabel>
#include <QMenu>
#include <QPushButton>

#include <algorithm>

using namespace Qt::StringLiterals;

CRecordVertsDlg::CRecordVertsDlg(qv::RecordFrame& record, QWidget* parent)
    : RecordPage(record, parent), vertices_(Edit())
{
    ListenLast();
    list_ = new VertexListCtrl(Database(), vertices_, this);
    list_->setObjectName(u"vertices"_s);
    LayOut();
    // Set only after LayOut, because RowsChanged reaches the boxes and buttons created there.
    vertices_.SetListener([this](const qv::VertexEdit::RowChange& change) { RowsChanged(change); });
    connect(list_, &VertexListCtrl::selectedRowsChanged, this, &CRecordVertsDlg::SelectionChanged);
    connect(list_, &VertexListCtrl::cellActivated, this, &CRecordVertsDlg::ShowDetails);
    list_->SetOwnMenu(false);
    list_->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(list_, &QWidget::customContextMenuRequested, this, &CRecordVertsDlg::ShowMenu);
    // The signal activated comes from the user's choice alone, not from setCurrentIndex, so
    // ShowMarks can set the box without writing back to the vertices.
    connect(marks_, &QComboBox::activated, this, [this] {
        vertices_.SetMarks(SelectedRows(),
                           VertexFlags::FromBits(static_cast<std::uint16_t>(marks_->currentData().toUInt())));
        // Reads the state back from vertices_ instead of trusting what was chosen in the box.
        ShowMarks();
    });
    connect(geometry_, &QComboBox::activated, this, [this] {
        vertices_.SetGeometry(SelectedRows(), static_cast<VertexGeometry>(geometry_->currentData().toInt()));
        ShowMarks();
    });
    // A click on a box that stands for several states first clears all.
    connect(gap_, &QCheckBox::clicked, this, [this] {
        // Asks the vertices, not the box, whose state Qt has already switched. Mixed rows give an
        // empty optional, which is not equal to false, so isGap is false and all are cleared; the
        // next click finds a common false and sets all.
        const bool isGap = vertices_.GetCommonGap(SelectedRows()) == false;
        vertices_.SetGap(SelectedRows(), isGap);
        ShowMarks();
    });
}

CRecordVertsDlg::~CRecordVertsDlg() = default;

// The text carries the mnemonic, and run takes no argument: Qt drops the checked state that
// clicked sends.
QPushButton* CRecordVertsDlg::AddButton(const char* name, const QString& text, const QString& tip,
                                        void (CRecordVertsDlg::*run)())
{
    auto* button = new QPushButton(text, this);
    button->setObjectName(QLatin1StringView(name));
    button->setToolTip(tip);
    // Otherwise a button with the focus would become the default one of a dialog and take Enter.
    button->setAutoDefault(false);
    connect(button, &QPushButton::clicked, this, run);
    return button;
}

// Creates the controls and places them, but leaves both combo boxes empty: ShowCode fills them
// once the code is known. The order of creation is also Qt's default tab order.
void CRecordVertsDlg::LayOut()
{
    // Returns the control with its own type, so that it can be named and assigned to its member in
    // one step.
    const auto make = [this]<typename Control>(Control* control, const char* name) {
        control->setObjectName(QLatin1StringView(name));
        return control;
    };
    marks_ = make(new QComboBox(this), "marks");
    marksLabel_ = new QLabel(u"&Typ:"_s, this);
    marksLabel_->setBuddy(marks_);
    gap_ = make(new QCheckBox(u"&Niewidoczne połączenie"_s, this), "gap");
    geometry_ = make(new QComboBox(this), "geometry");
    geometryLabel_ = new QLabel(u"Rodza&j:"_s, this);
    geometryLabel_->setBuddy(geometry_);
    position_ = make(new QLabel(this), "position");
    // The entries change with the code, while Qt's default policy would keep the width of the
    // first show.
    for (QComboBox* combo : {marks_, geometry_})
        combo->setSizeAdjustPolicy(QComboBox::AdjustToContents);

    using Page = CRecordVertsDlg;
    show_ =
        AddButton("show", u"&Pokaż>"_s, u"Pokazuje zaznaczone wierzchołki na mapie; z Ctrl także obrys"_s, &Page::Show);
    zoom_ = AddButton("zoom", u"Zoo&m>"_s, u"Przybliża mapę do zaznaczonych wierzchołków"_s, &Page::Zoom);
    find_ =
        AddButton("find", u"&Znajdź>"_s, u"Wskazany na mapie wierzchołek zostaje zaznaczony na liście"_s, &Page::Find);
    pick_ = AddButton("pick", u"W&skaż>"_s, u"Dodaje wierzchołki wskazane na mapie"_s, &Page::PickVertices);
    new_ = AddButton("new", u"Now&y..."_s, u"Wprowadza nowe punkty i dodaje je jako wierzchołki"_s, &Page::AddNew);
    add_ = AddButton("add", u"&Dodaj..."_s, u"Dodaje punkty o podanych nazwach"_s, &Page::AddByName);
    move_ = AddButton("move", u"P&rzesuń>"_s, u"Przesuwa zaznaczone wierzchołki"_s, &Page::Move);
    remove_ = AddButton("remove", u"&Usuń"_s, u"Usuwa zaznaczone wierzchołki"_s, &Page::Remove);
    join_ = AddButton("join", u"Dołą&cz>"_s, u"Dołącza geometrię wskazanych obiektów"_s, &Page::Join);
    reverse_ = AddButton("reverse", u"&Odwróć"_s, u"Odwraca kolejność zaznaczonych wierzchołków lub całej geometrii"_s,
                         &Page::Reverse);
    circle_ = AddButton("circle", u"Okrą&g..."_s, u"Dodaje okrąg o podanym środku i promieniu"_s, &Page::AddCircle);
    undo_ =
        AddButton("undo", u"Co&fnij/Przyw."_s, u"Cofa ostatnią zmianę; z Ctrl przywraca cofniętą"_s, &Page::UndoOrRedo);
    more_ = AddButton("more", u"&Więcej..."_s, u"Dane punktu w wierzchołku"_s, &Page::ShowDetails);

    auto* commands = new QVBoxLayout;
    for (QPushButton* button :
         {show_, zoom_, find_, pick_, new_, add_, move_, remove_, join_, reverse_, circle_, undo_, more_})
        commands->addWidget(button);
    commands->addStretch(1);
    auto* marks = new QHBoxLayout;
    for (QWidget* control : std::initializer_list<QWidget*>{marksLabel_, marks_, geometryLabel_, geometry_, gap_})
        marks->addWidget(control);
    marks->addStretch(1);
    marks->addWidget(position_);
    auto* all = new QGridLayout(this);
    all->addWidget(list_, 0, 0);
    all->addLayout(commands, 0, 1);
    all->addLayout(marks, 1, 0, 1, 2);
    all->setColumnStretch(0, 1);
    all->setRowStretch(0, 1);
}

// --- The list

void CRecordVertsDlg::Refresh(qv::EditedParts parts)
{
    // Vertices tell of their changes themselves.
    if (!parts.Has(qv::EditedPart::Object))
        return;
    // Else it may be at "Nowy kod...", or fall there from a control that is disabled while the rows change: Enter
    // behind the last vertex would then drop what was drawn.
    if (!isHidden())
        list_->setFocus();
    // Columns first: the rows below are drawn through them.
    ShowCode();
    list_->ShowRows(IsEditable());
    SelectCurrent();
}

// Brings the list up to date after a change of the vertices. When as many rows came as went, the
// length stands and a redraw is enough; otherwise the rows are counted anew and the current one is
// selected.
void CRecordVertsDlg::RowsChanged(const qv::VertexEdit::RowChange& change)
{
    if (!Edit().IsOpen())
        return;
    ShowCode();
    if (change.removed == change.inserted) {
        // The current row is not selected anew here, so a command on several rows leaves the
        // selection alone.
        list_->Refresh();
        ShowMarks();
        return;
    }
    list_->ShowRows(IsEditable());
    SelectCurrent();
}

// Fits columns, boxes and buttons to the code of the object. It compares the pointer with
// shownCode_ and returns at once for the same code, so it is cheap to call on each refresh.
// Objects of a kind below Line have no vertices to show and are passed over.
void CRecordVertsDlg::ShowCode()
{
    const CODESTC* code = Object().code;
    if (shownCode_ == code || Object().Kind() < ObjectKind::Line)
        return;
    shownCode_ = code;
    list_->MakeColumns(*code);
    const qv::VertexRules& rules = vertices_.GetRules();
    // Adding to an empty box makes Qt select entry 0. Both callers reach ShowMarks afterwards,
    // which sets the entry that fits the selection.
    marks_->clear();
    // The bits stored as item data are what ShowMarks searches for and what the handler of the box
    // turns back into flags.
    for (const VertexFlags marks : rules.marks)
        marks_->addItem(ToQt(VertexEdgeFlagsName(marks, false)), marks.ToBits());
    geometry_->clear();
    for (const VertexGeometry geometry : rules.geometries)
        geometry_->addItem(ToQt(VertexGeometryName(geometry, *code, false)), static_cast<int>(geometry));
    gap_->setVisible(rules.allowsGaps);
    geometry_->setVisible(rules.hasTwoLists);
    geometryLabel_->setVisible(rules.hasTwoLists);
    // A circle is given by centre and radius, with no points picked for its rim, so arcs alone are
    // not enough.
    circle_->setVisible(rules.allowsArcs && rules.hasVertexPointCode);
    new_->setVisible(rules.takesPointObjects);
    add_->setVisible(rules.takesPointObjects);
}

// Sorted, so that callers may take front() as the topmost selected row.
CRecordVertsDlg::Rows CRecordVertsDlg::SelectedRows() const
{
    const std::vector<int> selected = list_->GetSelected();
    Rows rows(selected.begin(), selected.end());
    std::ranges::sort(rows);
    return rows;
}

// Drops the row behind the last vertex, which has no vertex to act on. With three vertices and
// rows 2 and 3 selected, SelectedRows gives {2, 3} and this gives {2}.
CRecordVertsDlg::Rows CRecordVertsDlg::SelectedVertices() const
{
    Rows rows = SelectedRows();
    std::erase_if(rows, [this](std::size_t row) { return row >= vertices_.GetVertices().size(); });
    return rows;
}

// Null when no vertex or more than one is selected, and also when the vertex has no point, so
// callers must test it.
const MapObject* CRecordVertsDlg::SelectedPoint() const
{
    const Rows rows = SelectedVertices();
    return rows.size() == 1 ? vertices_.GetPoint(rows.front()) : nullptr;
}

// Makes the list follow the current row of vertices_. With four vertices the current row may be 4,
// which exists only while the list is editable and has five rows; hence the comparison with the
// row count.
void CRecordVertsDlg::SelectCurrent()
{
    if (const auto current = vertices_.GetCurrent(); current && static_cast<int>(*current) < list_->GetRowCount())
        list_->SelectRow(static_cast<int>(*current));
    // Called outright, since no signal can be relied on when no row was selected or the same one
    // stays selected.
    SelectionChanged();
}

void CRecordVertsDlg::SelectionChanged()
{
    // The focus can rest on a row that was just deselected; such a row must not become the current
    // one.
    if (const int focused = list_->GetFocusedRow(); focused >= 0 && list_->IsRowSelected(focused))
        vertices_.SetCurrent(static_cast<std::size_t>(focused));
    ShowMarks();
    const MapObject* point = SelectedPoint();
    // An empty handle tells the window with the details that there is no single point with a
    // record of its own.
    CRecordMoreDlg::Follow(point && !point->IsVertexPoint() ? point->handle : OBJHANDLE());
}

// What the selected rows have in common.
void CRecordVertsDlg::ShowMarks()
{
    const Rows rows = SelectedRows();
    const auto marks = vertices_.GetCommonMarks(rows);
    // Index -1 leaves the box blank, for rows that differ as well as for marks that findData does
    // not find.
    marks_->setCurrentIndex(marks ? marks_->findData(marks->ToBits()) : -1);
    const auto geometry = vertices_.GetCommonGeometry(rows);
    geometry_->setCurrentIndex(geometry ? geometry_->findData(static_cast<int>(*geometry)) : -1);
    const auto gap = vertices_.GetCommonGap(rows);
    gap_->setTristate(!gap);
    gap_->setCheckState(!gap ? Qt::PartiallyChecked : *gap ? Qt::Checked : Qt::Unchecked);
    const Rows chosen = SelectedVertices();
    // Row 2 of seven vertices reads "3 z 7.".
    position_->setText(chosen.size() == 1 ? u"%1 z %2."_s.arg(chosen.front() + 1).arg(vertices_.GetVertices().size())
                                          : QString());
    UpdateButtons();
}

void CRecordVertsDlg::UpdateButtons()
{
    const bool isEditable = IsEditable(), hasVertices = !vertices_.GetVertices().empty();
    const Rows rows = SelectedVertices();
    const MapObject* point = SelectedPoint();
    // The row behind the last vertex counts here too, so the boxes can be used on it.
    for (QWidget* control : std::initializer_list<QWidget*>{marks_, geometry_, gap_})
        control->setEnabled(isEditable && !SelectedRows().empty());
    // No selection is needed: LookAt falls back to all vertices.
    for (QPushButton* button : {show_, zoom_, find_})
        button->setEnabled(hasVertices);
    // New vertices need one place to go in, which several selected rows do not give.
    for (QPushButton* button : {pick_, new_, add_, circle_})
        button->setEnabled(isEditable && SelectedRows().size() <= 1);
    join_->setEnabled(isEditable);
    reverse_->setEnabled(isEditable && hasVertices);
    remove_->setEnabled(isEditable && !rows.empty());
    // Move is offered only if each selected vertex has a point and that is a plain vertex point. A
    // single one that is an object with its own record disables the button.
    move_->setEnabled(isEditable && !rows.empty() && std::ranges::all_of(rows, [this](std::size_t row) {
                          const MapObject* moved = vertices_.GetPoint(row);
                          return moved && moved->IsVertexPoint();
                      }));
    // One button serves both directions, so either is enough to enable it.
    undo_->setEnabled(isEditable && (vertices_.CanUndo() || vertices_.CanRedo()));
    more_->setEnabled(point && !point->IsVertexPoint());
}

// Leads the user to the vertex at fault. A finding without a position, or with one outside the
// list, only moves the focus there.
void CRecordVertsDlg::ShowFault(const qv::EditFinding& finding)
{
    CatchUp();
    if (finding.position && static_cast<int>(*finding.position) < list_->GetRowCount())
        list_->SelectRow(static_cast<int>(*finding.position));
    list_->setFocus();
}

// --- Commands of the list

void CRecordVertsDlg::Remove()
{
    vertices_.Remove(SelectedVertices());
}

// An empty selection is passed on as it is; the button stays enabled for it, as its tip offers to
// reverse the whole geometry.
void CRecordVertsDlg::Reverse()
{
    vertices_.Reverse(SelectedVertices());
}

void CRecordVertsDlg::UndoOrRedo()
{
    // The state of Ctrl at the moment of the click decides between the two.
    const bool isRedo = QApplication::keyboardModifiers().testFlag(Qt::ControlModifier);
    if (isRedo ? vertices_.Redo() : vertices_.Undo())
        SelectCurrent();
}

void CRecordVertsDlg::ShowMenu(const QPoint& position)
{
    QMenu menu;
    // Stricter than the button, which also works with nothing selected.
    menu.addAction(u"Pokaż>"_s, this, &CRecordVertsDlg::Show)->setEnabled(!SelectedVertices().empty());
    menu.addAction(u"Więcej"_s, this, &CRecordVertsDlg::ShowDetails)->setEnabled(more_->isEnabled());
    menu.addSeparator();
    list_->AppendDefaultPopupMenu(menu, position);
    // The position comes in coordinates of the viewport, not of the list with its header, so it
    // has to be mapped from there. exec returns once the menu is closed, so the menu can live on
    // the stack.
    menu.exec(list_->viewport()->mapToGlobal(position));
}

void CRecordVertsDlg::ShowDetails()
{
    // Tested again because activating a cell leads here as well, whatever the state of the button.
    if (const MapObject* point = SelectedPoint(); point && !point->IsVertexPoint())
        CRecordMoreDlg::Show(Place().Document(), point->handle, window());
}
