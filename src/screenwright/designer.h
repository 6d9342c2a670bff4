// Where the designer's windows meet. The frames, the inspector, its editors and the tools don't know each other: each
// tells the designer what has happened, and every observer hears it at once, before the call returns.
#pragma once

#include "frames/kernel/frame.h"

// Listens from its construction to its destruction. The newest observer is told first.
class TDesignObserver {
public:
    TDesignObserver();
    virtual ~TDesignObserver();
    TDesignObserver(const TDesignObserver&) = delete;

    virtual void CommitTyping() {}  // give what is half typed to the object for which it was typed
    virtual void RootChanged(TFrame* /*root*/) {}
    virtual void ComponentSelected(TComponent* /*c*/) {}
    virtual void ComponentShown(TComponent& /*c*/) {}     // its frame outlines it
    virtual void ComponentInserted(TComponent& /*c*/) {}  // with all below it
    virtual void ComponentModified(TComponent& /*c*/) {}  // also renamed; comes at every step of a drag
    // The component is about to go with all below it (see IsWithin): let go of it, of its nested objects and its items.
    // For a frame that closes, c is the frame.
    virtual void ComponentDeleted(TComponent& /*c*/) {}
    virtual void DesignError(const QString& /*text*/) {}
};

namespace Designer {

TFrame* Root();          // the frame that was activated last; null when none is open
TComponent* Selected();  // what the inspector shows: the root, a component of it, or null

// Both commit what is half typed first. Another root leaves nothing selected; selecting a component of another frame
// makes that frame the root.
void SetRoot(TFrame* root);
void Select(TComponent* c);
void ShowOnFrame(TComponent& c);  // selects it, and outlines it on its frame

void Inserted(TComponent& c);
void Modified(TComponent& c);  // after every change, whoever made it: frames count their changes by themselves
void Deleting(TComponent& c);  // the selection passes to the root; when c is the root, there is none afterwards

void CommitTyping();                    // before a save, a test, a copy or a close
void ReportError(const QString& text);  // a line for the window of design errors

}  // namespace Designer

bool IsWithin(const TComponent* c, const TComponent& ancestor);  // is it, or stands somewhere below it
