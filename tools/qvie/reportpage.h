// Shows a report. Nothing in it runs, and it loads nothing but the pictures that lie with it.
#pragma once

#include "qvcommon/base/qverror.h"

#include <QPointer>
#include <QTextBrowser>

#include <filesystem>
#include <memory>

class QPrinter;
class TableRows;
struct LongTable;

class ReportPage : public QTextBrowser
{
    Q_OBJECT

public:
    enum class TextSize
    {
        Smallest,
        Small,
        Middle,
        Large,
        Largest
    };

    explicit ReportPage(QWidget* parent = nullptr);

    CQvError Load(const std::filesystem::path& file);
    // Is there little in the page but one plain list?
    static bool IsQuick(const std::filesystem::path& file);
    TextSize GetTextSize() const { return textSize_; }
    void SetTextSize(TextSize size);
    // Does it need the paper's long side?
    bool IsWide() const;
    // Pages that are too wide for the paper are made smaller. Long reports show how far they are and can be stopped.
    CQvError Print(QPrinter& printer) const;

protected:
    QVariant loadResource(int type, const QUrl& address) override;
    void wheelEvent(QWheelEvent* event) override;
    QMimeData* createMimeDataFromSelection() const override;

private:
    void Show(const QString& text);

    std::filesystem::path folder_;
    std::shared_ptr<const LongTable> table_; // none: the document holds all of the page itself
    QPointer<TableRows> rows_;
    const qreal usualPointSize_;
    TextSize textSize_ = TextSize::Middle;
};
