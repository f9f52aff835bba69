#pragma once

#include <QLocale>

// The name of an entry, with '/' between its folders.
struct EntryName {
    QString text;
    QByteArray guess; // the code page it has been read in, if the archive doesn't tell that
};

// Reads a name as an archive's directory has it, with the entry's extra field.
//
// Old and simple programs, and the Explorer of Windows, write the code page of their system without
// saying which. This takes that to have the language of this one.
EntryName readEntryName(const QByteArray& bytes, const QByteArray& extraField, bool isMarkedUtf8,
                        const QLocale& system = QLocale::system());
