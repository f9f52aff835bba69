import Kartix.Velmora 1.0

App {
    width: 20
    height: 20
    property string modeAtFirst: Velmora.environment.value("SURVEY_MODE")
}
