// The text of one program and the flags of its calculator. Tab or a double click puts the name of a field from the
// project's tree in the place of the selection; Ctrl+F finds.
#pragma once

#include <QPlainTextEdit>

#include "forms/core/plant_access.h"
#include "st/calc.h"
#include "st/project_compiler.h"

class QCheckBox;
class QComboBox;
class QDialog;
class QGroupBox;

class TCalcFrame final : public QWidget {
public:
    // stMode: the text may call procedures and name whole blocks.
    TCalcFrame(TPlantAccess& access, TFB& fb, bool stMode);

    QPlainTextEdit* const Memo;
    void HideFlags();
    void TakeOneExpression();  // the text wraps, and Enter is not taken
    void FixFlag(TCalcFlag flag, bool on);
    void FixArea() { areaFixed = true; }

    // ── Under the lock
    void Load(const TCalc& calc);
    void Store(TCalc& calc) const;
    bool IsReadOnly() const;
    void UpdateState();

    // ── Without it
    QString Text() const;  // with the line ends that calculators keep
    bool IsEdited() const { return Memo->toPlainText() != loadedText || Settings() != loadedSettings; }
    void ShowError(const TCompileResult& result);
    void Compress();
    void PickReference();
    void OpenFind();
    void FindNext(const QString& text);

protected:
    bool eventFilter(QObject* watched, QEvent* e) override;
    void hideEvent(QHideEvent* e) override;

private:
    struct TCalcSettings {
        quint8 Flags = 0, AreaMode = 0;
        bool operator==(const TCalcSettings&) const = default;
    };

    void BuildFlags();
    TCalcSettings Settings() const;
    bool TakeKey(const QKeyEvent& key);
    void SelectNameAt(int position);
    void Select(int from, int to);
    void ReplaceText(const QString& text);
    QString ShortestName(const QString& picked) const;
    void CheckLength();

    TPlantAccess& access;
    TFB& fb;
    const bool stMode;
    bool takesEnter = true, areaFixed = false, loading = false;

    QGroupBox* const flagsGroup;
    std::map<TCalcFlag, QCheckBox*> flagBoxes;
    std::map<TCalcFlag, bool> fixedFlags;
    QComboBox* const area;
    QDialog* findDialog = nullptr;

    QString loadedText;
    TCalcSettings loadedSettings;
    quint8 blockFlags = 0;  // as the calculator has them
};
