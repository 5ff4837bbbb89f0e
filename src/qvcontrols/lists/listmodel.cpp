/*
 * Connects the list with Qt's table view. The model keeps only the counts of rows and columns and
 * asks the list for the contents, turning each view row into a data row by GetIndex. The delegate
 * fills the style option for painting from a single ListCell and takes the selection from the
 * list. Both get cells through ShownCell, which emits cellShown on the way. The model's counts are
 * stored apart from the list's, so rows beyond the end of the list are turned away before GetIndex
 * is asked.
 */
#include "qvcontrols/lists/listmodel.h"

#include "qvcommon/text/qttext.h"
#include "qvcontrols/lists/qvlistctrlex.h"

#include <QPainter>
#include <QStyle>
#include <QTextDocument>

using namespace Qt::StringLiterals;

namespace qv {

namespace {

Qt::Alignment AlignmentOf(const ListColumn& column)
{
    return (column.right ? Qt::AlignRight : Qt::AlignLeft) | Qt::AlignVCenter;
}

// Keeps a cell on one painted line; the model's DisplayRole still gives the text with its line
// breaks.
QString OneLine(std::string_view text)
{
    QString line = ToQt(text);
    for (QChar& character : line)
        if (character == u'\n' || character == u'\r' || character == u'\t')
            character = u' ';
    return line;
}

// Texts come from files: whatever looks like a page there stays a text.
QString AsPlainTooltip(const QString& text)
{
    // The span makes Qt treat the text as rich, and the escaping then shows its characters
    // literally: "<b>x" appears just so. Other texts pass unchanged.
    return Qt::mightBeRichText(text) ? u"<span>"_s + text.toHtmlEscaped() + u"</span>"_s : text;
}

// The colours of pictures suit the ground of the list and would drown in that of a selected row.
QIcon OnOwnGround(const QIcon& icon, const QSize& size, const QWidget& list)
{
    // The pixmap is measured in device pixels: a size of 16 at a ratio of 2 needs 32. Once the
    // ratio is set, drawing counts in logical units again.
    QPixmap picture(size * list.devicePixelRatio());
    picture.setDevicePixelRatio(list.devicePixelRatio());
    picture.fill(list.palette().color(QPalette::Base));
    // The painter is a temporary and ends with this statement, before the picture is put into the
    // icon.
    QPainter(&picture).drawPixmap(QPoint(), icon.pixmap(size, list.devicePixelRatio()));
    QIcon grounded;
    // Added for the Selected mode, in which the icon of a selected row is drawn.
    grounded.addPixmap(picture, QIcon::Selected);
    return grounded;
}

} // namespace

// Gets a cell and emits cellShown for it before returning it. Painting, copying, printing and
// searching go this way, so they work with the same texts.
ListCell ShownCell(CQvListCtrlEx& list, int dataRow, int column)
{
    ListCell cell = list.GetDisplayInfo(dataRow, column);
    emit list.cellShown(dataRow, column, cell);
    return cell;
}

ListModel::ListModel(CQvListCtrlEx& list) : QAbstractTableModel(&list), list_(list) {}

// Rows come and go at the end: the view then keeps the widths of its columns and its place.
void ListModel::SetRowCount(int count)
{
    // The count has to change between the begin and end calls, which tell the view the range. From
    // 3 to 5 rows, 3 and 4 are inserted; back to 3, the same two are removed. An equal count sends
    // no signal.
    if (count > rowCount_) {
        beginInsertRows({}, rowCount_, count - 1);
        rowCount_ = count;
        endInsertRows();
    } else if (count < rowCount_) {
        beginRemoveRows({}, count, rowCount_ - 1);
        rowCount_ = count;
        endRemoveRows();
    }
}

void ListModel::InsertColumn(int column)
{
    beginInsertColumns({}, column, column);
    ++columnCount_;
    endInsertColumns();
}

void ListModel::DeleteColumn(int column)
{
    beginRemoveColumns({}, column, column);
    --columnCount_;
    endRemoveColumns();
}

// Colours, fonts and icons are not given here, as the delegate sets them from the cell. Check
// states exist for column 0 only.
QVariant ListModel::data(const QModelIndex& index, int role) const
{
    if (!index.isValid() || index.row() >= list_.GetRowCount())
        return {};
    const int dataRow = list_.GetIndex(index.row());
    switch (role) {
    case Qt::DisplayRole:
        return ToQt(ShownCell(list_, dataRow, index.column()).text);
    case Qt::ToolTipRole:
        return AsPlainTooltip(list_.GetItemTooltipText(dataRow, index.column()));
    case Qt::CheckStateRole:
        if (list_.HasCheckBoxes() && index.column() == 0)
            return list_.GetCheckInfo(dataRow) ? Qt::Checked : Qt::Unchecked;
        return {};
    default:
        return {};
    }
}

QVariant ListModel::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (orientation != Qt::Horizontal || section >= list_.GetColumnCount())
        return {};
    const ListColumn& column = list_.GetColumn(section);
    switch (role) {
    case Qt::DisplayRole:
        return column.title;
    case Qt::ToolTipRole:
        // Without a tooltip of its own the header shows the title, which can still be read there
        // when the column is too narrow for it.
        return column.tooltip.isEmpty() ? column.title : column.tooltip;
    case Qt::TextAlignmentRole:
        return QVariant::fromValue(AlignmentOf(column));
    default:
        return {};
    }
}

ListDelegate::ListDelegate(CQvListCtrlEx& list) : QStyledItemDelegate(&list), list_(list) {}

// Asks for the cell once, where the usual way through the model would ask for each of its properties.
void ListDelegate::initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const
{
    // The base class is not called, so whatever painting needs from the cell must be set here.
    option->index = index;
    if (index.row() >= list_.GetRowCount())
        return;
    const int dataRow = list_.GetIndex(index.row());
    const ListCell cell = ShownCell(list_, dataRow, index.column());

    option->features |= QStyleOptionViewItem::HasDisplay;
    option->text = OneLine(cell.text);
    option->displayAlignment = AlignmentOf(list_.GetColumn(index.column()));
    option->font.setBold(cell.bold);
    option->font.setItalic(cell.italic);
    // The metrics that came with the option belong to the font before bold and italic were set.
    option->fontMetrics = QFontMetrics(option->font);
    // An invalid colour means that none was given, and the palette of the list stays in force.
    if (cell.colour.isValid())
        option->palette.setColor(QPalette::Text, cell.colour);
    if (cell.background.isValid())
        option->backgroundBrush = cell.background;
    if (!cell.icon.isNull()) {
        option->features |= QStyleOptionViewItem::HasDecoration;
        option->icon = cell.icon;
        // actualSize never exceeds the size asked for, so a small picture is not enlarged.
        option->decorationSize = cell.icon.actualSize(option->decorationSize);
    }
    if (list_.HasCheckBoxes() && index.column() == 0) {
        option->features |= QStyleOptionViewItem::HasCheckIndicator;
        option->checkState = list_.GetCheckInfo(dataRow) ? Qt::Checked : Qt::Unchecked;
        option->state |= option->checkState == Qt::Checked ? QStyle::State_On : QStyle::State_Off;
    }
    // The frame of the focus goes round the whole row; the list draws it.
    option->state &= ~QStyle::State_HasFocus;
    option->state.setFlag(QStyle::State_Selected, list_.IsRowSelected(index.row()));
    // Comes last because it needs the final icon and its size.
    if (list_.IsRowSelected(index.row()) && !option->icon.isNull())
        option->icon = OnOwnGround(option->icon, option->decorationSize, list_);
}

// Tells whether the position is on the check box or the icon of a cell. `option` is a copy, filled
// as for painting, so the style computes the same places as on screen. An element that the cell
// lacks is never hit.
bool ListDelegate::IsOnPicture(QStyleOptionViewItem option, const QModelIndex& index, QPoint position) const
{
    initStyleOption(&option, index);
    const auto hits = [&](QStyleOptionViewItem::ViewItemFeature feature, QStyle::SubElement element) {
        return option.features.testFlag(feature) &&
               list_.style()->subElementRect(element, &option, &list_).contains(position);
    };
    return hits(QStyleOptionViewItem::HasCheckIndicator, QStyle::SE_ItemViewItemCheckIndicator) ||
           hits(QStyleOptionViewItem::HasDecoration, QStyle::SE_ItemViewItemDecoration);
}

} // namespace qv
