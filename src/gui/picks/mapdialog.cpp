#include "gui/picks/mapdialog.h"

MapDialog::MapDialog(qv::Workplace& place, int number, const char* name, const QString& title, QWidget* parent,
                     Command explained)
    : CGDialog(number, name, title, parent ? parent : &place.Frame(), explained), place_(place)
{
    connect(&place.Document(), &CTesseraDoc::aboutToReplaceJob, this, [this] {
        shown_.reset();
        done(Rejected);
    });
}

void MapDialog::ShowOnMap(std::span<const OBJHANDLE> objects, bool bringIntoView)
{
    shown_.reset();
    if (objects.empty())
        return;
    shown_.emplace(place_.View(), Database(), objects, Document().GetSettings().markColour);
    if (bringIntoView)
        shown_->BringIntoView();
}
