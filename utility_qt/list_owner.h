#pragma once

class QObject;

// A script can keep a list property longer than the object that it is a member of, and Qt then
// still calls the list's functions. So these find the object by a key, the list's `data`. For the
// GUI thread.
namespace ListOwner {

// An object that belongs to a script stays until the event loop runs again.
void* keyOf(QObject* owner);

// Null once the object is gone, and for null.
QObject* find(const void* key);

// The same, for the functions of a list that `Owner` has made.
template <class Owner, class List>
Owner* of(const List* list) {
    return static_cast<Owner*>(find(list->data));
}

} // namespace ListOwner
