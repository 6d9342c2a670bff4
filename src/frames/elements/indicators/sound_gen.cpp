#include "frames/elements/indicators/sound_gen.h"

#include "engine/project.h"
#include "frames/sound_player.h"

void TSoundGen::Unbind() {
    TBound::Unbind();
    Switch(false);
}

void TSoundGen::Switch(bool on) {
    TSoundPlayer* player = SoundPlayer();
    if (!player || on == bool(message)) return;
    if (!on) return player->RemoveMessage(std::exchange(message, nullptr));

    message = std::make_shared<TMessInfo>();
    message->Level = 7;
    message->SoundFile = FileName;
    message->Loop = PlayIFTrue;
    // An alarm of the same field takes the place of this sound.
    const TDataSource& source = *DataSource();
    const int number = source.FbNumber(DataLink.FieldName.Fb());
    const TFB* fb = source.Project() ? source.Project()->FBByGlobalId(number) : nullptr;
    message->FBNumber = quint16(number);
    if (fb) {
        const TProjectDataLock locked(*source.Project());
        message->FieldIndex = quint8(fb->FieldNumberByName(DataLink.FieldName.Field()));
    }
    player->AddMessage(message);
}

const TClassInfo TSoundGen::Info = Published<TSoundGen>("TSoundGen", TInvisibleElem::Info,
                                                        {
                                                            P<&TSoundGen::FileName>("FileName"),
                                                            P<&TSoundGen::PlayIFTrue>("PlayIFTrue"),
                                                            P<&TSoundGen::DataLink>("DataLink"),
                                                        });
