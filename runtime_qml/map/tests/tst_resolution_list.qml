import QtTest 1.15
import Kartix.Velmora.Runtime 1.0

TestCase {
    name: "ResolutionList"

    ResolutionList { id: list }
    SignalSpy { id: changes; target: list; signalName: "valuesChanged" }

    function test_staysSortedAndSignalsOnlyChanges() {
        verify(isNaN(list.highest))
        const steps = [
            [() => list.append([25, "fine", 100]), "100,25"],
            [() => list.append([]), "100,25"],
            [() => list.append(null), "100,25"],
            [() => list.append(50), "100,50,25"],
            [() => list.insert(0, 10), "100,50,25,10"],
            [() => list.replace(3, 200), "200,100,50,25"],
            [() => list.replace(4, 1), "200,100,50,25"],
            [() => verify(!list.removeOne(7)), "200,100,50,25"],
            [() => list.removeFirst(), "100,50,25"],
            [() => compare([list.higher(50), list.lower(50), list.highest], [25, 100, 25]), "100,50,25"],
            [() => list.clear(), ""],
            [() => list.removeLast(), ""],
        ]
        for (const [act, expected] of steps) {
            const former = list.resolutions.join()
            changes.clear()
            act()
            compare([list.resolutions.join(), changes.count], [expected, Number(former !== expected)],
                    String(act))
        }
    }
}
