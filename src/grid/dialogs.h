// The small dialogs of a list: what to search for, one value for many rows, and the conditions of the filters.
#pragma once

#include <QWidget>

class QListWidget;
class TColumnData;
class TGridFilter;

bool AskSearchText(QWidget* parent, TColumnData& column, QString& text, bool& caseSensitive);
bool AskGroupValue(QWidget* parent, const TColumnData& column, const QStringList& history, QString& text);
void EditFilter(QWidget* parent, TGridFilter& filter);

// Two lists between which values move: what shall be in, and what shall not.
class TValueLists final : public QWidget {
    Q_OBJECT
public:
    TValueLists(const QString& inCaption, const QString& outCaption, QWidget* parent = nullptr);
    void SetValues(const QStringList& texts, const std::vector<int>& in);  // numbers of texts
    std::vector<int> In() const;
    bool NothingOut() const;

private:
    QListWidget* NewList(const QString& caption);
    void Move(QListWidget* from, QListWidget* to, bool all = false);

    QListWidget *in, *out;
};
