// What the link to a controller needs of an I/O module. The values themselves are the module's channel fields.
#pragma once

class TLinkedChannels {
public:
    virtual int LinkedChannelCount() const = 0;
    virtual bool SendsChannelsDown() const = 0;  // an output module whose values leave through the lower level
    virtual void ChannelsSentDown() = 0;
    virtual void ChannelsReceived() = 0;  // the lower level has filled the channels

protected:
    ~TLinkedChannels() = default;
};
