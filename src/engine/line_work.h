// With one exchange in a cycle, ten modules on a bus would take a second. So a block that talks on a line may ask, in
// each cycle, for work until the next one. Whoever has the time between the cycles gives it, in the thread of the
// cycle.
#pragma once

class TLineWorker {
public:
    virtual ~TLineWorker();
    virtual void WorkOnLine() = 0;

protected:
    void AskForLineWork();
};

void EndLineWork();  // a cycle begins
bool DoLineWork();   // false: nobody has asked
