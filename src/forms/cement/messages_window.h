// The messages of a messages block, one a row, each with the field that it watches. It opens from the simulator's
// level; in a workstation it can only be read, since messages are no fields.
#pragma once

#include "blocks/cement/messages.h"
#include "forms/cement/list_window.h"

class TMessagesProps final : public TListWindow {
public:
    TMessagesProps(TPlantAccessPtr access, TFB& fb);

private:
    void Refresh() override;
    void AddRefColumn();
    void AddTextColumn();
    template <auto M>
    void AddChoiceColumn(const QString& ident, const QString& caption, int width, const QStringList& texts);

    bool MayChange() const { return Access->RunsPlant() && Access->Level() >= smSimulate; }
    void Change(const std::function<void()>& change);
    void SetRef(int item, TFBAddr target);
    bool AddMessage();
    void DeleteMessages(const std::vector<int>& items);

    TFbMessages& messages;
};
