import QtQuick 2.15
import QtTest 1.15
import Testing 1.0

TestCase {
    name: "FeatureService"

    FeatureService { id: service }

    function init() {
        service.reset()
    }

    function deleteRows(ids) {
        const request = new XMLHttpRequest()
        request.open("POST", service.url(0) + "/applyEdits")
        request.setRequestHeader("Content-Type", "application/x-www-form-urlencoded")
        request.send("deletes=" + ids)
        return request
    }

    function test_ownEditsCanBeRead() {
        const id = service.edit(0, {Note: "mine", Count: null, geometry: {x: 1, y: 2}})
        service.editAttachment({REL_GLOBALID: id, ATT_NAME: "a", CONTENT_TYPE: "b", DATA: "words"})
        const row = service.rows(0, "Note = 'mine'")[0]
        compare([row.OBJECTID, row.Count, row.geometry.y], [4, null, 2])
        compare(service.attachments()[1].text, "words")
        service.remove(0, id)
        compare(service.attachments().length, 1)
    }

    function test_heldAnswerFollowsItsEffect() {
        service.refuseRows({Kind: 2})
        service.troubleNext("ApplyEdits", "Hold")
        const request = deleteRows("1,2")
        tryVerify(() => service.rows(0).length === 2)
        verify(request.readyState !== XMLHttpRequest.DONE)
        service.release()
        tryVerify(() => request.readyState === XMLHttpRequest.DONE)
        compare(JSON.parse(request.responseText).deleteResults.map(r => r.success), [true, false])
        compare(service.log().join(), "ApplyEdits")
        compare(service.requests("ApplyEdits")[0].form.deletes, "1,2")
    }
}
