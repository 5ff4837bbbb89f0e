// The list of a field book's observations. An empty row below them is the place where new ones are added.
#pragma once

#include "core/fieldbook/observation.h"
#include "qvcontrols/lists/qvlistctrlex.h"

#include <array>
#include <optional>

class ObservationList : public CQvListCtrlEx
{
    Q_OBJECT

public:
    // The observations must outlive the list.
    explicit ObservationList(const qv::Observations& records, QWidget* parent = nullptr);

    // Of coordinates.
    void SetDecimals(int decimals) { decimals_ = decimals; }
    // Stations with a greater mean error stand out.
    void SetErrorLimit(std::optional<double> limit);

    // After the observations changed; these rows are selected then.
    void ShowRecords(const std::vector<int>& selected);

    QString GetItemTooltipText(int dataRow, int column) override;
    ListCell GetDisplayInfo(int dataRow, int column) override;

private:
    enum Picture
    {
        Measured,
        Station,
        Reference,
        BadStation,
        OwnCoordinates,
        Stored,
        Count
    };
    Picture PictureOf(const REGISTERDATA_STC& record) const;

    const qv::Observations& records_;
    int decimals_ = 2;
    std::optional<double> limit_;
    std::array<QIcon, Count> pictures_;
};
