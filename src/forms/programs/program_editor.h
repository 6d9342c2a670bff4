// The page on which the programs of a block are edited. The edits stay in the editor until they have passed the
// compiler; only then the block gets them and is compiled, so a typing mistake never stops a running program.
// Programs are no fields and have no road to a server: in a workstation they are only shown.
#pragma once

#include <QWidget>

#include "forms/core/draft.h"

class QPushButton;
class TCalcFrame;

// For a program that shows the structure of the project beside the forms: a step has gained or lost conditions in its
// editor, or an instance has another template.
extern std::function<void(QWidget& editor)> StructureChangeHook;

class TProgramEditor : public QWidget {
public:
    // ── Under the lock
    virtual void Load();
    virtual void UpdateState();
    void Apply();  // after ReadyToApply

    // ── Without it
    virtual bool IsEdited() const;
    bool ReadyToApply();  // tells what does not compile; throws when the edits are no longer allowed
    void Compile();       // the button: where the form edits the block itself, it also applies
    void CommitIfEdited();
    TFBPtr EditedCopy() const;

protected:
    TProgramEditor(TPlantAccess& access, TFBDraft& draft);

    virtual void WriteTo(TFB& fb) const;  // the block, or a copy of it
    virtual bool EditsAllowed() const;    // those that were made, at this moment
    void StructureChanged();

    TPlantAccess& access;
    TFBDraft& draft;
    TCalcFrame* const frame;  // the program of a calculator, the action of a step

private:
    bool IsDue() const;
    bool Compiles();
    void Commit();
};
