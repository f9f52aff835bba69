import Kartix.Velmora 1.0

App {
    width: 20
    height: 20
}
