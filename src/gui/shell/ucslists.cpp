#include "gui/shell/ucslists.h"

#include "core/register/offices.h"
#include "qvcommon/base/qvscale.h"
#include "qvcommon/text/qttext.h"

#include <QComboBox>

using namespace Qt::StringLiterals;

void qv::FillUcsCombo(QComboBox& combo, int officeIndex)
{
    combo.clear();
    for (const auto& system : GetAllowedUcsNames(officeIndex)) {
        combo.addItem(ToQt(system.name));
        combo.setItemData(combo.count() - 1, ToQt(system.description), Qt::ToolTipRole);
    }
    combo.setCurrentIndex(-1);
}

void qv::FillScaleCombo(QComboBox& combo, const CQvUcs& ucs, int scaleBit)
{
    combo.clear();
    for (const auto scale : CQvBaseScale::All)
        // Code registers know symbols up to this scale.
        if (scale <= CQvBaseScale::Scale10000 && ucs.GetAllowedScales().Has(scale))
            combo.addItem(u"1:"_s + ToQt(CQvScale::GetScaleDenomStr(scale)), static_cast<int>(scale));
    combo.setCurrentIndex(combo.findData(scaleBit));
}
