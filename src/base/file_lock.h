// Lets one program at a time have something: a folder of settings, the files of a plant. The lock is the kernel's and
// ends with its process, however that ends; the file that stays behind means nothing.
#pragma once

#include <QFile>

class TFileLock {
public:
    explicit TFileLock(const QString& fileName);
    bool Taken() const { return taken; }  // false only while another living process has it

private:
    QFile file;
    bool taken = true;
};
