/*
 * Shows the DXF layers in a list where they can be hidden, recoloured or removed. Edits go to
 * layers_ for the selected rows, and UpdateControls then brings the buttons and the list in line;
 * the database gets them in Apply. The list keeps no copy of the layers but reads them through a
 * reference when it needs a cell, so a Refresh is enough to show a change.
 */
#include "gui/exchange/dxflayersdlg.h"

#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcontrols/dialogs/choosecolor.h"
#include "qvcontrols/kit/colours.h"
#include "qvcontrols/lists/qvlistctrlex.h"

#include <QCheckBox>
#include <QHBoxLayout>
#include <QPixmap>
#include <QPushButton>
#include <QVBoxLayout>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// The values are column positions, so their order must match the InsertColumn calls below.
enum Column
{
    Name,
    Visibility,
    Colour
};

class LayerList : public CQvListCtrlEx
{
public:
    LayerList(const qv::DxfLayers& layers, QWidget* parent) : CQvListCtrlEx(parent), layers_(layers)
    {
        InsertColumn({.title = u"Nazwa"_s, .width = 220});
        InsertColumn({.title = u"Widoczność"_s, .width = 90});
        InsertColumn({.title = u"Kolor"_s, .width = 90});
        // Set once, since removing a layer in the dialog marks its row and does not take it out.
        UpdateVirtualSize(static_cast<int>(layers.GetRows().size()));
    }

    ListCell GetDisplayInfo(int dataRow, int column) override
    {
        const qv::DxfLayers::Row& row = layers_.GetRows()[static_cast<std::size_t>(dataRow)];
        ListCell cell;
        if (column == Name)
            cell.text = row.ShownName();
        else if (column == Visibility)
            cell.text = row.isVisible ? "Widoczna" : "Niewidoczna";
        else
            cell.text = qv::Format("%i.%i.%i", row.colour.Red(), row.colour.Green(), row.colour.Blue());
        // Removal goes before colour: such a row is greyed in every column, and its colour cell
        // keeps the numbers, such as 255.0.0, without the sample.
        if (row.isRemoved) {
            cell.italic = true;
            cell.colour = palette().color(QPalette::Disabled, QPalette::Text);
        } else if (column == Colour) {
            cell.background = ToQt(row.colour);
            QPixmap sample(16, 16); // is seen also while the row is selected
            sample.fill(cell.background);
            cell.icon = sample;
            cell.colour = TextColourOn(row.colour);
        }
        return cell;
    }

private:
    const qv::DxfLayers& layers_;
};

} // namespace

// The list asks layers_ for its size while it is being built, so layers_ must stay declared before
// list_.
CDxfLayersDlg::CDxfLayersDlg(CTesseraDoc& document, QWidget* parent)
    : CGDialog(WindowNumber::DxfLayers, "dxfLayers", u"Warstwy DXF"_s, parent), document_(document),
      layers_(document.Database()), list_(new LayerList(layers_, this)),
      visible_(Make<QCheckBox>("visible", u"&Widoczna"_s)), colour_(Make<QPushButton>("colour", u"&Kolor..."_s)),
      remove_(Make<QPushButton>("remove", u"&Usuń"_s)), ok_(MakeOk())
{
    list_->setObjectName(u"layers"_s);
    list_->setMinimumSize(QFontMetrics(font()).averageCharWidth() * 70, fontMetrics().height() * 16);
    connect(list_, &QTableView::clicked, this, &CDxfLayersDlg::Click);
    connect(list_, &CQvListCtrlEx::selectedRowsChanged, this, &CDxfLayersDlg::UpdateControls);
    // Where some are shown and some are not, a click hides them all.
    connect(visible_, &QCheckBox::clicked, this, [this] { SetVisible(AreVisible() == Qt::Unchecked); });
    connect(colour_, &QPushButton::clicked, this, &CDxfLayersDlg::ChooseColour);
    connect(remove_, &QPushButton::clicked, this, &CDxfLayersDlg::ToggleRemoval);

    auto* buttons = new QVBoxLayout;
    for (QWidget* control : std::initializer_list<QWidget*>{visible_, colour_, remove_})
        buttons->addWidget(control);
    buttons->addStretch();
    buttons->addWidget(ok_);
    buttons->addWidget(MakeCancel());
    auto* layout = new QHBoxLayout(this);
    layout->addWidget(list_, 1);
    layout->addLayout(buttons);
    if (!layers_.GetRows().empty())
        list_->SelectRow(0);
    // Without layers no row gets selected, and this call is what disables the buttons.
    UpdateControls();
}

std::vector<std::size_t> CDxfLayersDlg::Selected() const
{
    const std::vector<int> rows = list_->GetSelected();
    return {rows.begin(), rows.end()};
}

// Reads layers_ and not the check box, which Qt has already toggled when clicked is emitted. One
// visible and one hidden row give PartiallyChecked, so a click on the box then hides both. With
// nothing selected the answer is Unchecked: none_of and all_of both hold for an empty range, and
// none_of is asked first.
Qt::CheckState CDxfLayersDlg::AreVisible() const
{
    const std::vector<std::size_t> selected = Selected();
    const auto isVisible = [this](std::size_t i) { return layers_.GetRows()[i].isVisible; };
    return std::ranges::none_of(selected, isVisible)  ? Qt::Unchecked
           : std::ranges::all_of(selected, isVisible) ? Qt::Checked
                                                      : Qt::PartiallyChecked;
}

void CDxfLayersDlg::Click(const QModelIndex& cell)
{
    // The row of the cell is its place in the list as shown; GetIndex gives the index in layers_.
    const auto row = static_cast<std::size_t>(list_->GetIndex(cell.row()));
    if (layers_.GetRows()[row].isRemoved)
        return;
    // The clicked row decides the new visibility, but SetVisible applies it to the whole
    // selection, as ChooseColour does with a colour.
    if (cell.column() == Visibility)
        SetVisible(!layers_.GetRows()[row].isVisible);
    else if (cell.column() == Colour)
        ChooseColour();
}

void CDxfLayersDlg::SetVisible(bool isVisible)
{
    layers_.SetVisible(Selected(), isVisible);
    UpdateControls();
}

void CDxfLayersDlg::ChooseColour()
{
    // Taken once, so that the colour goes to the same rows whose common colour was proposed.
    // Cancelling changes nothing.
    const std::vector<std::size_t> rows = Selected();
    if (const auto chosen = QvAskForColor(layers_.CommonColour(rows), ColourChoice::AnyColour, this))
        layers_.SetColour(rows, *chosen);
    UpdateControls();
}

void CDxfLayersDlg::ToggleRemoval()
{
    // The removal is just a mark until Apply, so the same button can take it back.
    layers_.ToggleRemoval(Selected());
    UpdateControls();
}

void CDxfLayersDlg::UpdateControls()
{
    const std::vector<std::size_t> selected = Selected();
    // setCheckState does not emit clicked, so this does not lead back into SetVisible.
    visible_->setCheckState(AreVisible());
    // One row that is not removed is enough. The removal button below needs only a selection,
    // since it must also work on removed rows to bring them back.
    const bool canChange =
        std::ranges::any_of(selected, [this](std::size_t i) { return !layers_.GetRows()[i].isRemoved; });
    visible_->setEnabled(canChange);
    colour_->setEnabled(canChange);
    remove_->setEnabled(!selected.empty());
    ok_->setEnabled(layers_.IsChanged());
    list_->Refresh();
}

CQvError CDxfLayersDlg::Apply()
{
    // The database has to be up to date before the signal, as directly connected slots run before
    // emit returns. OK is enabled just while something has changed, so the document is marked as
    // modified without a further test.
    layers_.Apply(document_.Database());
    document_.SetDocModified();
    emit document_.presentationChanged(); // hidden elements have no extent by which the map could find them
    return {};
}
