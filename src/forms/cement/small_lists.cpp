#include "forms/cement/small_lists.h"

#include <QHeaderView>
#include <QLabel>
#include <QScrollBar>

QSize TWholeGrid::sizeHint() const {
    const int frames = 2 * frameWidth();
    const int marks = Options() & goMarkColumn ? verticalHeader()->sizeHint().width() : 0;
    return {frames + marks + horizontalHeader()->length() + verticalScrollBar()->sizeHint().width(),
            frames + horizontalHeader()->sizeHint().height() + rows * verticalHeader()->defaultSectionSize()};
}

void AllowChanges(TTabListGrid& grid, bool allowed) {
    constexpr TGridOptions reading = goMarking | goMarkColumn | goEditDblClick;
    const TGridOptions wanted = allowed ? reading | goEditing | goRowAdding | goRowDeleting : reading;
    if (wanted == grid.Options()) return;
    grid.CloseEditor(false);
    grid.SetOptions(wanted);
}

QLabel* NewKeysHint(const QString& text) {
    auto* hint = new QLabel(text);
    hint->setForegroundRole(QPalette::PlaceholderText);
    return hint;
}
