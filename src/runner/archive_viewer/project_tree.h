// The controllers, aggregates and blocks of an archive's project, from which fields are picked for item sets.
#pragma once

#include <functional>
#include <vector>

#include <QTreeWidget>

#include "base/settings.h"

class TAgr;
class TFB;
class TProject;

class TPrjTreeView final : public QTreeWidget {
public:
    explicit TPrjTreeView(const TProject& project);  // which outlives the tree; empty until it has options

    enum TGroupMode : quint8 { gmNone, gmByType, gmByCategory };
    struct TOptions {
        bool AlphaSort = false;
        bool ViewComment = false;  // in place of the name
        bool ViewSubAgrs = false;  // under their masters
        TGroupMode GroupMode = gmNone;
    };
    void SetOptions(const TOptions& value);  // builds the tree anew
    void LoadSettings(const TSettings& key);
    void SaveSettings(TSettings& key) const;

    std::function<void(const std::vector<const TFB*>&)> OnSelectFBs;

protected:
    void contextMenuEvent(QContextMenuEvent* e) override;

private:
    QTreeWidgetItem* AddNode(QTreeWidgetItem* parent, const TFB& fb);
    void AddAggregate(QTreeWidgetItem* parent, const TAgr& agr);
    void AddMembers(QTreeWidgetItem* parent, const TAgr& agr);
    void TellSelection();

    const TProject& project;
    TOptions options;
};
