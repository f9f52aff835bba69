#pragma once

// An example:
//
//     FolderWalk walk(QDir("photos", "*.jpg", QDir::Name, QDir::Files));
//     while (walk.next())
//         qInfo("%s", qUtf8Printable(walk.name()));

#include <QDir>
#include <QFileInfoList>
#include <QHash>

#include <optional>

// Goes through what lies in a folder and below, each folder before what it holds.
//
// It follows links to folders, but comes to an end: not into a folder that the link lies in, nor
// into one that it knows, if a link on a stick leads there or a link behind another. A few such
// links make millions of paths. Nor does it enter what leads astray (see FileUtility).
class FolderWalk {
public:
    // Takes the filters and the order from `folder`. Only what passes the filters is entered.
    explicit FolderWalk(const QDir& folder);

    // Goes on to the next entry; false when there is none.
    bool next();
    const QFileInfo& entry() const { return m_entry; }
    // The way to the entry from the folder where the walk began.
    const QString& name() const { return m_name; }
    // Whether the entry is a link to a folder that it lies in, so that it is not entered.
    bool leadsUp() const { return m_leadsUp; }
    // For a folder that is not entered because it is known: the name it had then. That is empty for
    // the folder where the walk began.
    const std::optional<QString>& knownName() const { return m_knownName; }
    // Leaves out what lies in the entry.
    void passBy() { m_isEntered = false; }

private:
    struct Folder {
        QString place; // without links
        QString prefix;
        int links; // on the way here
        QFileInfoList rest;
    };
    void enter(const QString& path, const QString& name, int links);
    void lookAtFolder();

    const QDir m_kind;
    QList<Folder> m_way;
    QHash<QString, QString> m_names; // of each place
    QFileInfo m_entry;
    QString m_name;
    std::optional<QString> m_knownName;
    bool m_leadsUp = false;
    bool m_isEntered = false;
};
