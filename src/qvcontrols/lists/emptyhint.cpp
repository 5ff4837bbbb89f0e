#include "qvcontrols/lists/emptyhint.h"

#include <QAbstractItemView>
#include <QEvent>
#include <QLabel>

namespace {

// Lies over the rows, not among them: what a list scrolls would take it along.
class EmptyHint : public QLabel
{
public:
    EmptyHint(QAbstractItemView& list, const QString& hint, int blankRows)
        : QLabel(hint, &list), list_(list), blankRows_(blankRows)
    {
        setObjectName(QStringLiteral("hint"));
        setWordWrap(true);
        setAlignment(Qt::AlignHCenter | Qt::AlignTop);
        setMargin(3); // level with the text of a row
        setForegroundRole(QPalette::PlaceholderText);
        setAttribute(Qt::WA_TransparentForMouseEvents);
        const QAbstractItemModel* rows = list.model();
        for (const auto change : {&QAbstractItemModel::rowsInserted, &QAbstractItemModel::rowsRemoved})
            connect(rows, change, this, &EmptyHint::Follow);
        connect(rows, &QAbstractItemModel::modelReset, this, &EmptyHint::Follow);
        list.viewport()->installEventFilter(this);
        Follow();
    }

protected:
    bool eventFilter(QObject* receiver, QEvent* event) override
    {
        if (event->type() == QEvent::Resize || event->type() == QEvent::Move)
            Follow();
        return QLabel::eventFilter(receiver, event);
    }

private:
    void Follow()
    {
        // A list that goes empties its model first, when it is no list any more.
        if (!qobject_cast<QAbstractItemView*>(parent()))
            return;
        const int blank = blankRows_ == 0 ? 0 : blankRows_ * (fontMetrics().height() + 6);
        const QRect room = list_.viewport()->geometry().adjusted(0, blank, 0, 0);
        setGeometry(room);
        setVisible(list_.model()->rowCount() <= blankRows_ && heightForWidth(room.width()) <= room.height());
    }

    QAbstractItemView& list_;
    int blankRows_;
};

} // namespace

void qv::HintWhileEmpty(QAbstractItemView& list, const QString& hint, int blankRows)
{
    if (auto* before = list.findChild<QLabel*>(QStringLiteral("hint"), Qt::FindDirectChildrenOnly))
        before->setText(hint);
    else
        new EmptyHint(list, hint, blankRows);
}
