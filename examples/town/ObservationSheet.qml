import QtQuick 2.15
import QtQuick.Controls 2.15
import QtQuick.Layouts 1.15
import QtQuick.Window 2.15
import Kartix.Velmora 1.0
import Kartix.Velmora.Dialogs 1.0
import Kartix.Velmora.Runtime 1.0
import "colors.js" as Colors
import "spelling.js" as Spelling

// The form for an observation, which goes into one's own table or into the team's. What was begun stays
// until it is saved or discarded, whatever one looks at meanwhile, and also when the app ends.
Sheet {
    id: sheet

    property GeodatabaseFeatureTable ownTable
    property GeodatabaseFeatureTable teamTable
    property string teamUrl
    // The observation that is being changed, and its table. A new one has no id.
    property string featureId
    property GeodatabaseFeatureTable featureTable
    property GeodatabaseFeature feature // as it was, with its photos
    readonly property GeodatabaseFeatureTable table:
        featureId ? featureTable : isForTheTeam ? teamTable : ownTable
    readonly property var types: table ? Array.from(table.featureTypes) : []
    // By its name, since each table may have types of its own. A new observation begins with the last that was
    // chosen for one, or else with none.
    property string typeName
    readonly property int typeIndex: types.findIndex(type => type.name === typeName)
    property bool takesPhotos: false
    property real seen: 0 // when, in milliseconds since 1970; 0 if that is not known
    property bool isDated: false // whether somebody has set that, or it comes from an observation that was there
    // When one was at the place, likewise, and why it may be the wrong one all the same. 0 if somebody has set the pin.
    property real stood: 0
    property string reason
    // Until when the pin goes along if one's position becomes known again close by.
    property real followsUntil: 0
    property Point here: null // where one is, if that is known
    // Whether a new observation was left unfinished, so that one may have gone on since.
    property bool isResumed: false
    readonly property real distance: here && place ? here.geodesicDistance(place).distance : 0 // in metres
    readonly property bool isElsewhere: isResumed && distance > 50
    property bool isChosen: false // whether somebody has chosen the place or the kind of a new observation
    property var photos: [] // the URLs of those that are new
    property var removed: [] // the ids of those that the observation has until it is saved
    // The address of the team that is to get the observation. Another team does not.
    property string addressee
    readonly property bool isForTheTeam: !!teamTable && addressee === teamUrl
    // What still gets or loses photos: { table, id, photos, removed, isNew, isForTheTeam, message }. A table takes
    // one at a time.
    property var saving: null

    // What the form shows, what of that it began with, and where the settings keep it meanwhile.
    readonly property var draft: ({
        note: note.text, photo: photos.join("\n"), removed: removed.join(), type: typeName, place: placeText, stood,
        doubt: reason, seen, isDated, time: time.typed, addressee, isChosen
    })
    property string placeText
    property var original: ({})
    property string draftKey
    readonly property bool isBegun: Object.keys(original).some(name => draft[name] !== original[name])
    // The drafts of changes whose observations are gone, or left with the team: { key, note }.
    property var orphans: []
    property var others: [] // what else is unfinished
    // Copies of the photos that a team's observation has, as a colleague may delete them with it: their URLs, by
    // what tells the photos apart in each copy of the team's observations.
    property var copies: ({})
    readonly property FileFolder copyFolder: app.userFolder.folder("photos")

    // What the warning is about: some of the draft, as it stood then. Once that changes, the warning goes.
    property var blamed: ({})

    signal saved(string id, string message, bool isForTheTeam)

    // By default it is about all that one fills in.
    function warn(text, names = ["note", "type", "time", "photo", "removed"]) {
        blamed = Object.assign({}, ...names.map(name => ({ [name]: draft[name] })))
        warning = text
    }

    function begin(point, time, doubt) {
        edit(null, "", { note: "", photo: "", time: null, isChosen: false }, "new")
        isResumed = isBegun
        if (isBegun)
            return
        typeName = app.settings.value("kind", "")
        stand(point, time, doubt)
        seen = Date.now()
        followsUntil = time && doubt ? seen + 60000 : 0
        addressee = app.settings.value("addressee", "")
    }

    function stand(point, time, doubt) {
        const wasChosen = isChosen
        place = point
        isChosen = wasChosen
        stood = time
        reason = doubt
    }

    // Where one stands is known again. That is still where the observation belongs if the form has just been opened,
    // and close by. Otherwise one may have gone on meanwhile, so the pin stays, and the form offers to move it.
    // Returns whether the pin has moved.
    function locate(point, time) {
        here = point
        const isSame = visible && reason !== "" && Date.now() < followsUntil && place.geodesicDistance(here).distance < 100
        if (isSame)
            stand(here, time, "")
        return isSame
    }

    function timeText(time) {
        const date = new Date(time)
        return date.toDateString() === new Date().toDateString() ? date.toLocaleTimeString(Qt.locale(), Locale.ShortFormat)
                                                                 : date.toLocaleString(Qt.locale(), Locale.ShortFormat)
    }

    // What is unfinished and can be opened: { key, note, table, id }. A new observation has no table.
    function unfinished() {
        const all = drafts()
        return Object.keys(all).map(key => ({
            key, note: beginningOf(all[key]), id: all[key].id, table: [ownTable, teamTable].find(table => keyOf(table, all[key].id) === key)
        })).filter(({ key, table }) => key === "new" || !!table)
    }

    function open({ table, id }) {
        if (table)
            change(table, id)
        else
            begin(null, 0, "")
        app.sheet = sheet
    }

    // Shows what was unfinished when the app ended.
    function reopen() {
        const all = unfinished()
        if (all.length > 0)
            open(all.find(({ key }) => key === "new") || all[0])
    }

    function change(table, id) {
        const feature = table.feature(id)
        const type = table.featureType(feature.attributeValue(table.typeIdField))
        edit(table, id, { note: feature.attributeValue("Note") || "", photo: "", removed: "",
                          type: type ? type.name : "", place: JSON.stringify(feature.geometry.json),
                          seen: table.field("Seen").name ? Number(feature.typedAttributeValue("Seen")) : 0, time: null,
                          addressee: table === teamTable ? teamUrl : "" }, keyOf(table, id))
    }

    function edit(table, id, values, key) {
        finishTyping()
        showTop()
        isResumed = false
        stored.model = null
        feature = id ? table.feature(id) : null
        stored.model = feature && table.hasAttachments ? feature.attachmentModel : null
        featureTable = table
        featureId = id
        original = values
        draftKey = key
        const kept = drafts()[key]
        copies = kept && kept.copies || {}
        if (kept) // What the person has not changed may be newer in the table.
            Object.keys(values).filter(name => kept[name] === kept.original[name]).forEach(name => kept[name] = values[name])
        fill(kept || values)
        others = unfinished().filter(other => other.key !== key)
    }

    // What a draft is kept under: the same in each copy of the team's observations.
    function keyOf(table, id) {
        const feature = id && table ? table.feature(id) : null
        return feature ? feature.attributeValue(table.globalIdField) || table.tableName + id : ""
    }

    function drafts() {
        return JSON.parse(app.settings.value("drafts", "{}"))
    }

    function findOrphans() {
        if (featureId && teamTable && featureTable === teamTable && isBegun && !keyOf(teamTable, featureId))
            renew()
        const all = drafts()
        const keys = Object.keys(all).filter(key => key !== "new" && keyOf(ownTable, all[key].id) !== key)
        orphans = teamTable ? [] : keys.map(key => ({ key, note: beginningOf(all[key]) }))
        // The next copy of the team's observations may have other ids.
        const texts = keys.map(key => `'${key.replace(/'/g, "''")}'`)
        if (teamTable && keys.length > 0)
            teamTable.queryIds({ where: `${teamTable.globalIdField} IN (${texts})` })
    }

    function showOrphans(ids) {
        const all = drafts()
        const found = ids.map(id => keyOf(teamTable, id))
        orphans = Object.keys(all).filter(key => key !== "new" && keyOf(ownTable, all[key].id) !== key && !found.includes(key))
            .map(key => ({ key, note: beginningOf(all[key]) }))
    }

    // What a list shows of a draft.
    function beginningOf({ note }) {
        return Spelling.beginningOf(note, 500)
    }

    // Whether something for the team has been begun: a new observation, or a change of one of its own.
    function hasTeamDraft() {
        const all = drafts()
        return Object.keys(all).some(key => key === "new" ? all[key].addressee === teamUrl : keyOf(ownTable, all[key].id) !== key)
    }

    function adopt(key) {
        finishTyping()
        const kept = drafts()[key]
        draftKey = key
        fill(kept)
        copies = kept.copies || {}
        renew()
    }

    // What the form shows becomes a new observation, as the one that it was about has been deleted.
    function renew() {
        featureId = ""
        featureTable = null
        stored.model = null
        photos = Object.values(copies).concat(photos)
        copies = {}
        original = { note: "", photo: "", time: null, addressee: "" }
        addressee = addressee || "?" // so that it has been begun
        isDated = isDated || seen > 0
        seen = seen || Date.now()
        warn(teamTable ? qsTr("This observation has been deleted. Save yours as a new one, or discard it.")
                       : qsTr("The team's observation is not here. Save yours as a new one, or discard it."), [])
    }

    function fill(values) {
        warn("", [])
        note.text = values.note
        photos = values.photo.split("\n").filter(url => url !== "")
        removed = (values.removed || "").split(",").filter(id => id !== "")
        if ("place" in values) {
            typeName = values.type
            stand(points.createObject(null, { json: JSON.parse(values.place) }), values.stood || 0, values.doubt || "")
            seen = values.seen || 0
        }
        isChosen = !!values.isChosen
        isDated = !!values.isDated
        if ("addressee" in values)
            addressee = values.addressee
        time.show()
        if (typeof values.time === "string") {
            time.text = values.time
            time.take()
        }
    }

    // Before the form shows anything else, as what was typed last is only about to be kept.
    function finishTyping() {
        Qt.inputMethod.commit()
        keep()
    }

    function keep() {
        keepAs(draftKey, isBegun ? Object.assign({ id: featureId, original, copies }, draft) : undefined)
    }

    function copy(key, photo) {
        const folder = copyFolder.folder(Qt.md5(draftKey + key))
        folder.makeFolder()
        // Other programs give names that no file can have. The file that the preview shows has a similar one, but some
        // photos have no preview.
        photo.name = Velmora.fileInfo(photo.attachmentUrl).fileName || "photo_" + photo.name.replace(/\//g, "_").slice(-50)
        const path = photo.saveToFile(folder.url, true)
        if (path)
            copies[key] = String(folder.fileUrl(Velmora.fileInfo(path).fileName))
        Qt.callLater(keep)
    }

    function keepAs(key, values) {
        app.settings.setValue("drafts", JSON.stringify(Object.assign(drafts(), { [key]: values })))
    }

    // A picture that cannot be shown is not taken.
    function takePhoto(url) {
        const previous = photos
        photos = previous.filter(other => other !== String(url)).concat(String(url))
        const preview = previews.itemAt(photos.length - 1)
        if (preview.status === Image.Error) {
            photos = previous
            warn(qsTr("The photo cannot be read."), ["photo"])
        } else {
            watched = preview
        }
    }

    // Gives the feature what was changed in the form, as a colleague may have changed the rest meanwhile.
    // Returns whether its photos can be read.
    function fillIn(feature) {
        const type = types[typeIndex]
        const isChanged = name => !featureId || draft[name] !== original[name]
        const values = {}
        if (isChanged("note"))
            values.Note = note.text
        if (isChanged("seen"))
            values.Seen = new Date(seen || Date.now())
        if (featureId && type && isChanged("type"))
            values[table.typeIdField] = type.featureTypeId
        for (const name of Object.keys(values).filter(name => table.field(name).name))
            feature.setAttributeValue(name, values[name])
        if (isChanged("place"))
            feature.geometry = place

        const areRead = !takesPhotos || photos.every(url => !!read(url))
        warn(areRead ? "" : qsTr("The photo cannot be read."), ["photo"])
        return areRead
    }

    function read(url) {
        const file = attachments.createObject(null)
        return file.loadFromFile(url, /\.png$/i.test(url) ? "image/png" : "image/jpeg") ? file : null
    }

    // The observation is gone, and the change that was kept went along.
    function forget(key) {
        if (draftKey === key)
            fill(original)
        keepAs(key, undefined)
    }

    // What the table has taken is on the disk when each call returns.
    function save() {
        if (saving)
            return
        Qt.inputMethod.commit() // the word that is still being typed
        if (!time.take())
            return
        const type = types[typeIndex]
        if (!featureId && !type && types.length > 0) {
            warn(qsTr("Choose what it is."), ["type"])
            return
        }
        const feature = featureId ? table && table.feature(featureId)
                      : type ? table.createFeatureWithType(type, place) : table.createNewFeature({}, place)
        if (!feature) {
            renew()
            return
        }
        if (!fillIn(feature))
            return
        const id = !featureId ? table.addFeature(feature) : table.updateFeature(featureId, feature) ? featureId : "-1"
        if (id === "-1") {
            warn(qsTr("The observation cannot be saved."))
            return
        }
        const message = !teamTable ? qsTr("Saved") : table === teamTable ? qsTr("Saved for the team")
                                                   : qsTr("Saved on this device only")
        saving = { table, id, photos: takesPhotos ? photos : [], removed: featureId ? removed : [], isNew: !featureId,
                   isForTheTeam: table === teamTable, message }
        fill(original)
        keep()
        keepSaving()
        app.closeSheet()
        goOn()
    }

    function goOn() {
        const { table, id, photos, removed, isNew, isForTheTeam, message } = saving
        if (removed.length > 0) {
            table.deleteAttachment(id, removed[0])
            return
        }
        if (photos.length > 0) {
            const file = read(photos[0])
            if (file)
                table.addAttachment(id, file)
            else
                missPhoto()
            return
        }
        saving = null
        saved(isNew || app.sheet ? "" : id, message, isForTheTeam) // what was opened meanwhile stays
        goOnWithTheRest()
    }

    function missPhoto() {
        saving.message = qsTr("Saved, but without the photo")
        endPhoto()
    }

    function endPhoto() {
        saving.photos.shift()
        endStep()
    }

    function endRemoval(isDone) {
        saving.removed.shift()
        if (!isDone)
            saving.message = qsTr("Saved, but a photo could not be removed")
        endStep()
    }

    function endStep() {
        keepSaving()
        Qt.callLater(goOn)
    }

    // What is still to be done is in the settings, in case the app ends. The other table may wait for its photos,
    // too, until it can be opened.
    function keepSaving() {
        const { table, id, photos, removed, isForTheTeam } = saving
        const rest = photos.length + removed.length > 0 ? [{ isForTheTeam, id, key: keyOf(table, id), photos, removed }] : []
        keepUnsaved(unsaved().filter(other => !!other.isForTheTeam !== isForTheTeam).concat(rest))
    }

    function unsaved() {
        return [].concat(JSON.parse(app.settings.value("saving", "") || "[]"))
    }

    function keepUnsaved(all) {
        app.settings.setValue("saving", all.length > 0 ? JSON.stringify(all) : "")
        app.settings.synchronize()
    }

    // An observation that was to get photos has gone with the team.
    function leaveTeam() {
        if (saving && saving.isForTheTeam)
            saving = null
        keepUnsaved(unsaved().filter(({ isForTheTeam }) => !isForTheTeam))
        // The next copy may have other photos under these ids.
        const all = drafts()
        for (const key of Object.keys(all).filter(key => key !== "new" && keyOf(ownTable, all[key].id) !== key))
            all[key].removed = ""
        app.settings.setValue("drafts", JSON.stringify(all))
        if (featureTable !== ownTable)
            removed = []
    }

    function resume() {
        const needed = app.settings.value("drafts", "") + app.settings.value("saving", "")
        copyFolder.folderNames().filter(name => !needed.includes(name)).forEach(name => copyFolder.removeFolder(name, true))
        goOnWithTheRest()
    }

    // Stores and removes the photos that the app had no time for when it ended, once their table is open. Another
    // copy of the team's observations may have another one under the id.
    function goOnWithTheRest() {
        const tableOf = ({ isForTheTeam }) => isForTheTeam ? teamTable : ownTable
        const next = saving ? null : unsaved().find(rest => {
            const table = tableOf(rest)
            return !!table && table.checkFeatureExists(rest.id) && (!rest.key || rest.key === keyOf(table, rest.id))
        })
        if (!next)
            return
        const { id, photos, removed = [], isForTheTeam } = next
        const table = tableOf(next)
        saving = { table, id, photos, removed, isNew: true, isForTheTeam, message: qsTr("Saved"), isUnsure: true }
        table.queryAttachmentInfos(id)
    }

    // The app may have ended after a photo was stored or removed, and before that was noted. If
    // nobody can say what is stored, a photo is rather stored twice than lost.
    function goOnWithout(stored) {
        const isStored = file => !!file && stored.some(({ name, size }) => name === file.name && size === file.size)
        if (stored) {
            saving.photos = saving.photos.filter(url => !isStored(read(url)))
            saving.removed = saving.removed.filter(id => stored.some(({ attachmentId }) => String(attachmentId) === id))
        }
        saving.isUnsure = false
        keepSaving()
        goOn()
    }

    // After a press of the mouse. Whoever has come to the button by Tab stays there.
    function goOnTyping(button) {
        if (!button.visualFocus)
            app.takeFocus()
    }

    title: featureId ? qsTr("Change the observation") : qsTr("New observation")
    field: note
    doubt: here && (reason !== "" || isElsewhere) ? qsTr("You are %1 from the pin.").arg(lengthText(distance)) : reason
    remedy: here ? qsTr("Move it here") : ""
    // What one puts where one is, one sees there now, and not when the form was begun elsewhere.
    onRemedied: {
        stand(here, Date.now(), "")
        if (!isDated && time.typed === null)
            seen = stood
    }

    onPlaceChanged: {
        placeText = place ? JSON.stringify(place.json) : ""
        stood = followsUntil = 0
        isResumed = false
        reason = ""
        isChosen = true
    }
    onSeenChanged: if (time.typed === null) time.show()
    onDraftChanged: {
        if (Object.keys(blamed).some(name => blamed[name] !== draft[name]))
            warn("", [])
        Qt.callLater(keep)
    }
    onTeamTableChanged: {
        findOrphans()
        goOnWithTheRest()
    }
    onTableChanged: takesPhotos = !!table && table.hasAttachments

    RowLayout {
        Note {
            objectName: "stood"
            visible: !returner.visible
            text: sheet.stood ? qsTr("The pin is where you were at %1. Tap the map to move it.").arg(sheet.timeText(sheet.stood))
                              : qsTr("Tap the map to move the pin.")
            opacity: 0.6
        }
        TextButton {
            id: returner
            objectName: "toMe"
            visible: !!sheet.here && !sheet.featureId && !sheet.stood && sheet.doubt === ""
            text: qsTr("To my position")
            onClicked: sheet.remedied()
        }
    }

    Flow {
        Layout.fillWidth: true
        spacing: 8

        Repeater {
            model: sheet.types

            TextButton {
                objectName: modelData.name
                text: qsTranslate("data", modelData.name)
                contentItem: Note {
                    text: parent.text
                    color: parent.checked ? Colors.strong : Colors.accent
                    verticalAlignment: Text.AlignVCenter
                }
                checked: index === sheet.typeIndex
                onClicked: {
                    sheet.typeName = modelData.name
                    sheet.isChosen = true
                    if (!sheet.featureId)
                        sheet.app.settings.setValue("kind", modelData.name)
                    sheet.goOnTyping(this)
                    checked = Qt.binding(() => index === sheet.typeIndex) // the click has toggled it
                }
            }
        }
    }

    TextField {
        id: note
        objectName: "note"
        Layout.fillWidth: true
        placeholderText: qsTr("What do you see?")
        selectByMouse: true
        onAccepted: sheet.save()
    }

    CheckBox {
        objectName: "forTheTeam"
        visible: !!sheet.teamTable && !sheet.featureId
        padding: 0
        implicitHeight: 40
        text: qsTr("For the team")
        checked: sheet.isForTheTeam
        onToggled: {
            sheet.addressee = checked ? sheet.teamUrl : ""
            sheet.app.settings.setValue("addressee", sheet.addressee)
            sheet.goOnTyping(this)
            checked = Qt.binding(() => sheet.isForTheTeam)
        }
    }

    RowLayout {
        visible: sheet.takesPhotos

        TextButton {
            objectName: "camera"
            Layout.fillWidth: true // or less than its text takes, so that the next button stays beside it
            Layout.maximumWidth: Math.ceil(implicitWidth)
            text: sheet.isCameraComing ? qsTr("Starting…") : qsTr("Camera")
            icon.source: "icons/camera.svg"
            onClicked: sheet.isCameraComing = true
        }
        TextButton { objectName: "choose"; text: qsTr("Photos"); icon.source: "icons/picture.svg"; onClicked: pick(choosers) }
    }

    Flow {
        Layout.fillWidth: true
        visible: sheet.takesPhotos && sheet.photos.length + stored.count > 0
        spacing: 8

        Repeater {
            id: stored

            PhotoPreview {
                readonly property string attachmentId: model.attachmentId
                readonly property string key: model.name + model.size
                readonly property bool isKept: model.contentType.startsWith("image/") && !sheet.removed.includes(attachmentId)
                readonly property bool needsCopy: isKept && model.isDataLocal && sheet.isBegun &&
                                                  !!sheet.teamTable && sheet.featureTable === sheet.teamTable

                visible: isKept
                source: visible && model.isDataLocal ? model.attachmentUrl : ""
                hint: qsTr("Discard")
                onNeedsCopyChanged: if (needsCopy) sheet.copy(key, stored.model.get(index))
                onDiscarded: {
                    sheet.removed = sheet.removed.concat(attachmentId)
                    delete sheet.copies[key]
                }
                Component.onCompleted: if (!model.isDataLocal) stored.model.fetchData(index)
            }
        }
        Repeater {
            id: previews
            model: sheet.photos

            PhotoPreview {
                source: modelData
                hint: qsTr("Discard")
                onDiscarded: sheet.photos = sheet.photos.filter(url => url !== modelData)
            }
        }
    }

    RowLayout {
        visible: !!sheet.table && !!sheet.table.field("Seen").name

        Label { text: qsTranslate("data", "Seen"); opacity: 0.6 }
        TextField {
            id: time

            // The locale's short date, with the whole year.
            readonly property string format: Qt.locale().dateFormat(Locale.ShortFormat).replace(/y+/, "yyyy") + " HH:mm"
            readonly property string complaint: qsTr("The time cannot be read. An example: %1")
                .arg(new Date().toLocaleString(Qt.locale(), format))
            property string known
            // What has not been taken as a time yet; null if nothing waits for that.
            readonly property var typed: text === known ? null : text

            function show() {
                text = known = sheet.seen ? new Date(sheet.seen).toLocaleString(Qt.locale(), format) : ""
            }

            // People leave out zeros, the century and marks of direction, and Qt reads no digits but 0 to 9, not even "１".
            // An hour alone is one of the day that was shown, and a day without its year was the last such day.
            function read() {
                const plain = Spelling.withPlainDigits(text.trim())
                const withoutMarks = text => text.replace(/[\u200e\u200f\u061c]/g, "")
                const loose = withoutMarks(format).replace(/\b(dd|MM|HH)\b/g, part => part[0])
                const timeIn = format => Date.fromLocaleString(Qt.locale(), withoutMarks(plain), format)
                const hour = timeIn("H:mm")
                if (Number(hour))
                    return new Date(sheet.seen || Date.now()).setHours(hour.getHours(), hour.getMinutes(), 0, 0)
                const recent = timeIn(loose.replace("yyyy", "yy")) // which Qt takes for a year of the last century
                const whole = Number(timeIn(loose)) || recent.setFullYear(recent.getFullYear() + 100)
                const day = timeIn(loose.replace(/[-/\s]?yyyy/, "").replace(/^[-/]/, ""))
                if (whole || !Number(day))
                    return whole
                const [year, tomorrow] = [new Date().getFullYear(), Date.now() + 24 * 60 * 60 * 1000]
                return day.setFullYear(year) < tomorrow ? Number(day) : day.setFullYear(year - 1)
            }

            // Returns whether the text is a time.
            function take() {
                if (text === known)
                    return true
                const time = read()
                if (time) {
                    sheet.seen = time
                    sheet.isDated = true
                    show()
                } else {
                    sheet.warn(complaint, ["time"])
                }
                return !!time
            }

            objectName: "seen"
            Layout.fillWidth: true
            selectByMouse: true
            onAccepted: sheet.save()
            onEditingFinished: take()
        }
    }

    Note { visible: sheet.others.length > 0; text: qsTr("Also unfinished:"); opacity: 0.6 }
    Repeater {
        model: sheet.others

        TextButton {
            objectName: "unfinished"
            Layout.maximumWidth: parent.width
            text: modelData.note || (modelData.table ? qsTr("Change the observation") : qsTr("New observation"))
            contentItem: Note {
                text: parent.text
                color: Colors.accent
                maximumLineCount: 1
                elide: Text.ElideRight
                verticalAlignment: Text.AlignVCenter
            }
            onClicked: sheet.open(modelData)
        }
    }

    buttons: [
        SureButton {
            id: discarder
            name: "discard"
            visible: sheet.isBegun
            text: qsTr("Discard")
            sureText: qsTr("Discard for good")
            onConfirmed: {
                sheet.fill(sheet.original)
                sheet.app.closeSheet()
            }
        },
        Item { Layout.fillWidth: true },
        TextButton {
            objectName: "save"
            visible: !discarder.isAsking
            enabled: !sheet.saving
            highlighted: true
            text: qsTr("Save")
            onClicked: sheet.save()
        }
    ]

    // A dialog is made when it is first needed, so that the camera stays off until then.
    function pick(component) {
        picker.sourceComponent = component
        picker.item.open()
        isCameraComing = false
    }

    // The first time, that can take seconds in which nothing is drawn. So the button says beforehand what is coming.
    property bool isCameraComing: false
    function openCamera() {
        if (isCameraComing)
            pick(cameras)
    }
    Connections {
        target: sheet.isCameraComing ? sheet.Window.window : null
        function onAfterAnimating() { Qt.callLater(sheet.openCamera) }
    }

    Loader { id: picker; objectName: "picker"; visible: false }
    Component {
        id: cameras
        ImageCaptureDialog {
            width: Math.min(640, sheet.app.width * 0.95)
            height: Math.min(480, sheet.app.height * 0.9)
            onAccepted: sheet.takePhoto(imageUrl)
        }
    }
    Component {
        id: choosers
        ImageChooserDialog {
            width: Math.min(640, sheet.app.width * 0.95)
            height: Math.min(480, sheet.app.height * 0.9)
            onAccepted: sheet.takePhoto(imageUrl)
        }
    }

    Component { id: points; Point {} }
    Component { id: attachments; GeodatabaseAttachment {} }

    Connections {
        target: sheet.teamTable
        function onQueryIdsStatusChanged() {
            if (target.queryIdsStatus === Enums.QueryIdsStatusCompleted)
                sheet.showOrphans(Array.from(target.queryIdsResults))
        }
    }
    Connections {
        target: sheet.saving ? sheet.saving.table : null
        function onAddAttachmentStatusChanged() {
            if (target.addAttachmentStatus === Enums.AttachmentEditStatusErrored)
                sheet.missPhoto()
            else if (target.addAttachmentStatus === Enums.AttachmentEditStatusCompleted)
                sheet.endPhoto()
        }
        function onDeleteAttachmentStatusChanged() {
            const isOver = target.deleteAttachmentStatus !== Enums.AttachmentEditStatusInProgress
            if (isOver && sheet.saving.removed.length > 0)
                sheet.endRemoval(target.deleteAttachmentStatus === Enums.AttachmentEditStatusCompleted)
        }
        function onQueryAttachmentInfosStatusChanged() {
            const status = target.queryAttachmentInfosStatus
            if (sheet.saving.isUnsure && status !== Enums.QueryAttachmentInfosStatusInProgress)
                sheet.goOnWithout(status === Enums.QueryAttachmentInfosStatusCompleted ? Array.from(target.attachmentInfos) : null)
        }
    }
}
