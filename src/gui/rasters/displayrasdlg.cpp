/*
 * Shows a picture or a text in one preview window that is used again for each file, or opens the
 * file in its own program. Start makes the window if `open` is null and passes the file to Show,
 * which chooses a page by the extension. Pictures are drawn from a pyramid of reduced copies, and
 * Zoom changes the size of the view inside the scroll area. The zoom chosen last outlives the
 * window in lastZoom, where zero stands for fitting the picture to the window.
 */
#include "gui/rasters/displayrasdlg.h"

#include "gui/map/rasterpyramid.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/files/textfile.h"
#include "qvcommon/text/qttext.h"
#include "qvcommon/text/rtf.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/dialogs/qvdialog.h"
#include "qvcontrols/kit/cursors.h"
#include "qvcontrols/kit/open.h"
#include "qvcontrols/printing/textdlg.h"
#include "qvimage/codecs/imagefiles.h"

#include <QActionGroup>
#include <QContextMenuEvent>
#include <QLabel>
#include <QMenu>
#include <QPainter>
#include <QPlainTextEdit>
#include <QPointer>
#include <QScrollArea>
#include <QScrollBar>
#include <QStackedWidget>

#include <cmath>

using namespace Qt::StringLiterals;

namespace {

constexpr double fitted = 0;
// Kept for the next window.
double lastZoom = fitted; // in percent

class PictureView : public QWidget
{
public:
    void Show(const qv::RasterImage& image) { picture_ = std::make_unique<qv::RasterPyramid>(image, std::nullopt); }
    void Zoom(double percent)
    {
        resize(static_cast<int>(picture_->Width() * percent / 100),
               static_cast<int>(picture_->Height() * percent / 100));
        update();
    }
    QSize PictureSize() const { return picture_ ? QSize(picture_->Width(), picture_->Height()) : QSize(); }

protected:
    // Only what is seen, so that a large scan appears at once.
    void paintEvent(QPaintEvent* event) override
    {
        if (!picture_ || width() < 1)
            return;
        const double reduction = static_cast<double>(picture_->Width()) / width();
        // Takes the finest level needed without going below the size on the screen. A picture 4000
        // wide shown 1000 wide has a reduction of 4, so level 2 is drawn with pixel 1. Enlarged to
        // 8000 the logarithm is negative, so level 0 is used with pixel 2.
        const int level = std::min(static_cast<int>(std::max(0., std::log2(reduction))), picture_->LastLevel());
        const double pixel = (1 << level) / reduction; // of the level, on the screen
        const QRectF seen = event->rect();
        // The part to repaint in pixels of the level, rounded outwards with a margin of one for
        // smoothing at the edges. With pixel 2, a left edge at 101 gives 50.5, then 50, then 49,
        // which is drawn from 98.
        const QRect part = QRectF(seen.topLeft() / pixel, seen.size() / pixel)
                               .toAlignedRect()
                               .adjusted(-1, -1, 1, 1)
                               .intersected(QRect(QPoint(), picture_->Size(level)));
        QPainter painter(this);
        painter.setRenderHint(QPainter::SmoothPixmapTransform, reduction > 1);
        painter.drawImage(QRectF(QPointF(part.topLeft()) * pixel, QSizeF(part.size()) * pixel),
                          picture_->Part(level, part));
    }

private:
    std::unique_ptr<qv::RasterPyramid> picture_;
};

class CDisplayRasDlg : public CQvDialog
{
public:
    explicit CDisplayRasDlg(QWidget* parent);
    void Show(const std::filesystem::path& file, const QString& title, bool inItsProgram);

protected:
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    CQvError ShowText(const std::filesystem::path& file, bool isFormatted);
    CQvError ShowPicture(const std::filesystem::path& file);
    // The point in the middle of the window stays there.
    void Zoom(double percent);

    QStackedWidget* pages_;
    QLabel* nothing_;
    QScrollArea* area_;
    // The scroll area takes ownership of it in the constructor.
    PictureView* picture_ = new PictureView;
    QPlainTextEdit* text_;
    CHtmlCtrl* formatted_;
    QString title_;
    // The percentage really on the screen, never the zero of lastZoom, as Zoom divides by it.
    double shownZoom_ = 100;
};

QPointer<CDisplayRasDlg> open;

CDisplayRasDlg::CDisplayRasDlg(QWidget* parent)
    : CQvDialog("preview", u"Obraz"_s, parent), pages_(Make<QStackedWidget>("pages")),
      nothing_(new QLabel(u"BRAK PODGLĄDU"_s)), area_(new QScrollArea), text_(new QPlainTextEdit),
      formatted_(new CHtmlCtrl)
{
    nothing_->setAlignment(Qt::AlignCenter);
    area_->setAlignment(Qt::AlignCenter);
    area_->setWidget(picture_);
    text_->setReadOnly(true);
    text_->setLineWrapMode(QPlainTextEdit::NoWrap);
    text_->setFont(QFont(u"Courier New"_s, 9));
    for (QWidget* page : std::initializer_list<QWidget*>{nothing_, area_, text_, formatted_})
        pages_->addWidget(page);
    pages_->setMinimumSize(fontMetrics().averageCharWidth() * 60, fontMetrics().height() * 20);
    qv::Form(this).Row(pages_);
}

void CDisplayRasDlg::Show(const std::filesystem::path& file, const QString& title, bool inItsProgram)
{
    const CQvWaitCursor wait;
    // Stays the current page if the file is missing or cannot be read, so that no earlier content
    // passes for this file.
    pages_->setCurrentWidget(nothing_);
    std::error_code ignored;
    if (!std::filesystem::exists(file, ignored))
        return;
    if (inItsProgram) {
        const CQvError error = qv::OpenLocalFile(file);
        DisplayError(error);
        if (!error.IsError())
            reject();
        return;
    }
    // In lower case, so that .TXT counts as text too. Every other extension is tried as a picture.
    const QString kind = qv::PathToQt(file.extension()).toLower();
    const CQvError error = kind == u".txt" || kind == u".rtf" ? ShowText(file, kind == u".rtf") : ShowPicture(file);
    DisplayError(error);
    if (!error.IsError())
        title_ = title;
    setWindowTitle(title_);
    show();
    // Only after show(), since fitting needs the size the viewport has in the laid out window.
    if (pages_->currentWidget() == area_)
        Zoom(lastZoom);
}

CQvError CDisplayRasDlg::ShowText(const std::filesystem::path& file, bool isFormatted)
{
    std::string text;
    if (CQvError error = qv::ReadTextFile(file, text); error.IsError())
        return error;
    if (isFormatted)
        formatted_->SetHTML(qv::RtfToHtml(text));
    else
        text_->setPlainText(ToQt(text));
    pages_->setCurrentWidget(isFormatted ? static_cast<QWidget*>(formatted_) : text_);
    return {};
}

CQvError CDisplayRasDlg::ShowPicture(const std::filesystem::path& file)
{
    const auto image = IMGLoadImage(file);
    if (image.IsError())
        return image.error;
    picture_->Show(image.value);
    pages_->setCurrentWidget(area_);
    return {};
}

void CDisplayRasDlg::Zoom(double percent)
{
    // Stored before a fitted zoom is turned into a number, so that the next picture is fitted to
    // its own size.
    lastZoom = percent;
    const QSize size = picture_->PictureSize();
    const QSize room = area_->viewport()->size();
    // The smaller ratio lets the whole picture fit: 4000 by 3000 in a room of 800 by 500 gives 20
    // and 16.67, so 16.67 is taken. The result is at least 1.
    if (percent == fitted)
        percent = std::max(1., std::min(100. * room.width() / size.width(), 100. * room.height() / size.height()));
    // The picture's point in the middle of the viewport, scaled to the new zoom. It must be read
    // before the resize, while the bars are set after it, because their range depends on the new
    // size. From 50 to 100 percent, a middle at 599 moves to 1198, and a viewport 800 wide scrolls
    // to 798.
    const QPointF middle = (area_->viewport()->rect().center() - picture_->pos()) * (percent / shownZoom_);
    shownZoom_ = percent;
    picture_->Zoom(percent);
    area_->horizontalScrollBar()->setValue(qRound(middle.x()) - area_->viewport()->width() / 2);
    area_->verticalScrollBar()->setValue(qRound(middle.y()) - area_->viewport()->height() / 2);
    setWindowTitle(u"%1 (%2%)"_s.arg(title_).arg(static_cast<int>(percent)));
}

void CDisplayRasDlg::contextMenuEvent(QContextMenuEvent* event)
{
    if (pages_->currentWidget() != area_)
        return;
    QMenu menu(this);
    QActionGroup choices(&menu);
    // Zero is the entry that fits the picture; the mark goes by lastZoom, so it stays on that
    // entry whatever percentage came out.
    for (const int percent : {0, 10, 25, 50, 100, 200, 400}) {
        QAction* choice = menu.addAction(percent == fitted ? u"Dopasuj"_s : u"%1%"_s.arg(percent));
        choice->setCheckable(true);
        choice->setChecked(percent == lastZoom);
        choices.addAction(choice);
        connect(choice, &QAction::triggered, this, [this, percent] { Zoom(percent); });
    }
    menu.exec(event->globalPos());
}

} // namespace

void CQvDisplayRasDlg::Start(const std::filesystem::path& file, const QString& title, QWidget* parent,
                             bool inItsProgram)
{
    // The parent counts only when a window is made; one that is still open keeps its first parent.
    if (!open) {
        open = new CDisplayRasDlg(parent);
        open->setAttribute(Qt::WA_DeleteOnClose);
        // It lives on for a moment, in which another file may be wanted.
        QObject::connect(open, &QDialog::finished, [] { open.clear(); });
    }
    open->Show(file, title, inItsProgram);
}

void CQvDisplayRasDlg::Stop()
{
    // Ends in the finished signal, which clears `open`, so the next Start makes a new window.
    if (open)
        open->reject();
}
