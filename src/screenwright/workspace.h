// The project and the frames that are open: opening, saving and closing them, with every question that keeps the
// engineer from losing work. What returns false was cancelled, or has failed and was told; all is still open then.
#pragma once

#include "screenwright/document/frame_project.h"
#include "screenwright/windows/design_window.h"

class TWorkspace {
public:
    explicit TWorkspace(TForm_ProtoTechKadr::TFindRoom findRoom) : findRoom(std::move(findRoom)) {}
    ~TWorkspace() { DiscardAll(); }

    std::function<void(TForm_ProtoTechKadr&)> OnFrameOpened;  // before it is shown
    std::function<void()> OnChange;                           // of the project, its frames, or which of them are open

    TKadrsProject* Project() const { return project.get(); }
    bool NewProject();
    bool OpenProject(const QString& file);
    bool SaveProject();
    bool SaveProjectAs(const QString& file);
    bool CloseProject();  // with its frames

    TForm_ProtoTechKadr* Current() const;  // that of the designer's root
    std::vector<TDesignFrame*> Frames() const;
    TForm_ProtoTechKadr* WindowOf(const QString& file) const;
    TForm_ProtoTechKadr* NewFrame();
    TForm_ProtoTechKadr* OpenFrame(const QString& file);  // or brings it forward; null when nothing was opened
    bool SaveFrame(TForm_ProtoTechKadr& window);
    bool SaveFrameAs(TForm_ProtoTechKadr& window, const QString& file);
    bool CloseFrame(TForm_ProtoTechKadr& window);
    bool CloseFrames();  // asks about those that are changed
    void DiscardAll();   // deletes every frame at once, without a question
    void RemoveFrame(const QString& file);

private:
    void TakeProject(std::unique_ptr<TKadrsProject> taken);
    TForm_ProtoTechKadr* WindowOfSameFile(const QString& file) const;
    TForm_ProtoTechKadr& Show(std::unique_ptr<TDesignFrame> document);
    void Discard(TForm_ProtoTechKadr& window);
    void Changed() const;

    const TForm_ProtoTechKadr::TFindRoom findRoom;
    std::unique_ptr<TKadrsProject> project;
    std::vector<TForm_ProtoTechKadr*> windows;          // the oldest first
    std::vector<QPointer<TForm_ProtoTechKadr>> closed;  // wait for the event loop to delete them
};
