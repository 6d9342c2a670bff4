// The small dialogs of a list: what to search for, one value for many rows, the conditions of the filters, and files.
#pragma once

#include <functional>
#include <map>

#include <QStringList>
#include <QWidget>

class QListWidget;
class TColumnData;
class TGridFilter;

bool AskSearchText(QWidget* parent, TColumnData& column, QString& text, bool& caseSensitive);
bool AskGroupValue(QWidget* parent, const TColumnData& column, const QStringList& history, QString& text);
void EditFilter(QWidget* parent, TGridFilter& filter);

// Asks for the name of a file to be saved or opened; nothing when the user leaves. A name typed without extension takes
// that of the chosen kind, "Файлы маркировки (*.mrk)", before an existing file of that name is asked about.
struct TChosenFile {
    QString Name;
    int Kind = 0;
};
TChosenFile AskToSave(QWidget* parent, const QString& title, const QString& folder, const QStringList& kinds);
TChosenFile AskToOpen(QWidget* parent, const QString& title, const QString& folder, const QStringList& kinds);

// Two lists between which values move: the chosen ones and the others.
class TValueLists final : public QWidget {
    Q_OBJECT
public:
    TValueLists(const QString& inCaption, const QString& outCaption, QWidget* parent = nullptr);
    using TTexts = std::map<int, QString>;  // by their numbers
    void SetValues(const QStringList& texts, const std::vector<int>& in,
                   const std::function<void(TTexts& in, TTexts& out)>& adjust = {});
    std::vector<int> In() const;
    bool NothingOut() const;

private:
    QListWidget* NewList(const QString& caption);
    void Move(QListWidget* from, QListWidget* to, bool all = false);

    QListWidget *in, *out;
};
