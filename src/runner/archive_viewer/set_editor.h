// The dialog in which item sets are made: the project's tree and the fields of the blocks chosen there above, the sets
// below. Nothing of the sets is stored before OK.
#pragma once

#include "runner/archive_viewer/project_tree.h"
#include "runner/archive_viewer/set_pages.h"
#include "widgets/dialog_frame.h"

class TCollectionCreater final : public TDialogFrame {
public:
    // key: of the sets, in the user's settings. The mask tells the columns that the tables may show.
    TCollectionCreater(QWidget* parent, const QString& key, const TProject& project, quint16 columns, bool archiveOnly);
    void done(int result) override;

    TPrjTreeView* const Tree;
    TFieldsTable* const Fields;
    TTablesList* const Sets;

private:
    QWidget* NewToolBar();
    void AddMarkedFields();

    const QString key;
};
