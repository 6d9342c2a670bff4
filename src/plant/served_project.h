// A running project as the master server shows it. Workstations number the tags by themselves from the image that they
// get, while programs resize vectors and references move grafted fields; this class keeps image and tags in agreement.
#pragma once

#include <functional>

#include "exchange/tag_session.h"
#include "plant/cycle.h"

class TServedProject {
public:
    TServedProject(std::shared_ptr<TProject> project, TDateTime now);  // starts it

    // Tags() has been replaced, and images handed out before no longer fit. Any of the three operations may call it.
    std::function<void()> OnRenumbered;

    void LogAnnouncements();  // from now on, the messages that blocks announce go to the log

    TProject& Project() const { return *project; }
    TTagSession& Tags() const { return *tags; }
    quint32 Numbering() const { return numbering; }  // counts the replacements of the tags

    bool Stopped() const { return plant.Stopped(); }  // by a block
    void Step(TDateTime now);                         // one cycle
    // Carries out the writes of a workstation and logs what is refused. Returns the references that the others must be
    // told. A package of another numbering, or an unreasonably large one, throws and does nothing.
    TFieldsDataBuff Execute(const TFieldsDataBuff& package);
    // When a program has made the project unsavable, the last image of this numbering; empty when there is none.
    const QByteArray& Image();

private:
    void FollowLayout();
    void Rebind();  // binds the project as a load would, and replaces the tags if they no longer fit
    void TryOnCopy(const std::vector<TFieldItem>& references);

    const std::shared_ptr<TProject> project;
    TPlantCycle plant;
    std::unique_ptr<TTagSession> tags;
    TDateTime time;  // of the last cycle
    quint32 layout;  // the project's LayoutChanges when the tags were last checked
    quint32 numbering = 0;
    QByteArray image;
    bool imageFresh = false, unsavable = false;
};
