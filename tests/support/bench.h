// A controller with one aggregate to put blocks into, for tests that look at single blocks.
#pragma once

#include "engine/project.h"
#include "engine/registry.h"

class TBench {
public:
    TBench() {
        if (!FindFBType({fkAggregate, 1})) RegisterFBType<TAgr>();
        Agr = static_cast<TAgr*>(CreateRegisteredFB(Dev, {1, 0}, {fkAggregate, 1}).release());
        Dev.SetAgr(1, TFBOwner<TAgr>(Agr));
        Agr->Flags = fbNoFlags;
        Agr->InitFields();
        Agr->SetName(u"Mill"_s);
    }

    template <class T>
    T& Add(const QString& name) {
        if (!FindFBType(T::StaticInfo().Key)) RegisterFBType<T>();
        TFB* fb = Agr->AddMember(CreateRegisteredFB(Dev, {1, Agr->ChildCount() + 1}, T::StaticInfo().Key));
        fb->Flags = quint16(T::StaticInfo().Flags);  // without a catalogue no type is known to suit the lower level
        fb->InitFields();
        fb->SetName(name);
        return static_cast<T&>(*fb);
    }

    TProject Project;
    TDevice& Dev = Project.AddDevice(1);
    TAgr* Agr = nullptr;
};
