/*
 * Walks a tree depth first with the stack m_way, whose last element holds what is still to come of
 * the current folder. next() only marks a folder for entering; the following call opens it, so
 * passBy() can cancel that in between.
 */
#include "utility_qt/folder_walk.h"

#include "utility_qt/file_utility.h"

#include <algorithm>

FolderWalk::FolderWalk(const QDir& folder) : m_kind(folder) {
    if (!FileUtility::leadsAstray(folder.path(), FileUtility::Reading))
        enter(folder.path(), {}, 0);
}

void FolderWalk::enter(const QString& path, const QString& name, int links) {
    QDir folder(m_kind);
    folder.setPath(path);
    const QString place = folder.canonicalPath();
    if (!m_names.contains(place))
        m_names.insert(place, name);
    m_way += {place, name.isEmpty() ? QString() : name + '/', links, folder.entryInfoList()};
}

bool FolderWalk::next() {
    // Comes before finished folders are dropped, as m_way.last() must still be the one that holds
    // m_entry.
    if (m_isEntered)
        enter(m_entry.filePath(), m_name, m_way.last().links + m_entry.isSymLink());
    while (!m_way.isEmpty() && m_way.last().rest.isEmpty())
        m_way.removeLast();
    m_isEntered = m_leadsUp = false;
    m_knownName.reset();
    if (m_way.isEmpty())
        return false;
    m_entry = m_way.last().rest.takeFirst();
    m_name = m_way.last().prefix + m_entry.fileName();
    if (m_entry.isDir())
        lookAtFolder();
    return true;
}

void FolderWalk::lookAtFolder() {
    const QString place = m_entry.canonicalFilePath();
    const auto known = m_names.constFind(place);
    const int links = m_way.last().links + m_entry.isSymLink();
    const int freeLinks = FileUtility::isOnStick(m_entry.path()) ? 0 : 1;
    // The added slashes keep "/a" from matching "/ab". The root would become "//", so it is
    // compared by itself.
    m_leadsUp = std::any_of(m_way.cbegin(), m_way.cend(), [&](const Folder& folder) {
        return place == "/" || (folder.place + '/').startsWith(place + '/');
    });
    // Off a stick, a known folder is entered again behind one link, but not behind two; on a
    // stick, one link rules it out.
    if (known != m_names.cend() && (m_leadsUp || links > freeLinks))
        m_knownName = *known;
    else
        m_isEntered =
            !m_leadsUp && (!m_entry.isSymLink() ||
                           !FileUtility::leadsAstray(m_entry.filePath(), FileUtility::Reading));
}
