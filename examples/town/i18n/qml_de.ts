<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="de">
<context>
    <name>FeatureSheet</name>
    <message><source>%1 of %2 here. Tap there again for the next.</source><translation>%1 von %2 hier. Für die nächste dort noch einmal tippen.</translation></message>
    <message><source>Change</source><translation>Ändern</translation></message>
    <message><source>Delete</source><translation>Löschen</translation></message>
    <message><source>Delete for good</source><translation>Endgültig löschen</translation></message>
    <message><source>The observation cannot be deleted.</source><translation>Die Beobachtung kann nicht gelöscht werden.</translation></message>
    <message><source>Give to the team</source><translation>Dem Team geben</translation></message>
    <message><source>The team cannot take this observation.</source><translation>Das Team kann diese Beobachtung nicht übernehmen.</translation></message>
    <message><source>Save or discard your change first.</source><translation>Speichern oder verwerfen Sie zuerst Ihre Änderung.</translation></message>
</context>
<context>
    <name>ObservationSheet</name>
    <message><source>Choose what it is.</source><translation>Wählen Sie, was es ist.</translation></message>
    <message><source>The photo cannot be read.</source><translation>Das Foto kann nicht gelesen werden.</translation></message>
    <message><source>The observation cannot be saved.</source><translation>Die Beobachtung kann nicht gespeichert werden.</translation></message>
    <message><source>Saved</source><translation>Gespeichert</translation></message>
    <message><source>New observation</source><translation>Neue Beobachtung</translation></message>
    <message><source>Tap the map to move the pin.</source><translation>Tippen Sie auf die Karte, um die Nadel zu versetzen.</translation></message>
    <message><source>To my position</source><translation>Zu meinem Standort</translation></message>
    <message><source>What do you see?</source><translation>Was sehen Sie?</translation></message>
    <message><source>Camera</source><translation>Kamera</translation></message>
    <message><source>Starting…</source><translation>Startet…</translation></message>
    <message><source>Photos</source><translation>Fotos</translation></message>
    <message><source>For the team</source><translation>Für das Team</translation></message>
    <message><source>Save</source><translation>Speichern</translation></message>
    <message><source>Saved, but without the photo</source><translation>Gespeichert, aber ohne das Foto</translation></message>
    <message><source>Saved, but a photo could not be removed</source><translation>Gespeichert, aber ein Foto konnte nicht entfernt werden</translation></message>
    <message><source>Change the observation</source><translation>Beobachtung ändern</translation></message>
    <message><source>This observation has been deleted. Save yours as a new one, or discard it.</source><translation>Diese Beobachtung wurde gelöscht. Speichern Sie Ihre als neue, oder verwerfen Sie sie.</translation></message>
    <message><source>The team's observation is not here. Save yours as a new one, or discard it.</source><translation>Die Beobachtung des Teams ist nicht hier. Speichern Sie Ihre als neue, oder verwerfen Sie sie.</translation></message>
    <message><source>Discard</source><translation>Verwerfen</translation></message>
    <message><source>Discard for good</source><translation>Endgültig verwerfen</translation></message>
    <message><source>Saved for the team</source><translation>Für das Team gespeichert</translation></message>
    <message><source>Saved on this device only</source><translation>Nur auf diesem Gerät gespeichert</translation></message>
    <message><source>The time cannot be read. An example: %1</source><translation>Die Zeit kann nicht gelesen werden. Ein Beispiel: %1</translation></message>
    <message><source>You are %1 from the pin.</source><translation>Sie sind %1 von der Nadel entfernt.</translation></message>
    <message><source>Move it here</source><translation>Hierher holen</translation></message>
    <message><source>Also unfinished:</source><translation>Auch noch nicht fertig:</translation></message>
    <message><source>The pin is where you were at %1. Tap the map to move it.</source><translation>Nadel an Ihrer Position von %1. Zum Versetzen Karte antippen.</translation></message>
</context>
<context>
    <name>PlaceSheet</name>
    <message><source>Directions</source><translation>Route</translation></message>
    <message><source>Observation here</source><translation>Beobachtung hier</translation></message>
    <message><source>%1 min by car · %2</source><translation>%1 min mit dem Auto · %2</translation></message>
    <message><source>Directions need your position, which is not known yet.</source><translation>Die Route braucht Ihre Position, und die ist noch nicht bekannt.</translation></message>
    <message><source>Directions need your position, which is switched off. Tap the circle on the map.</source><translation>Die Route braucht Ihre Position, und die ist ausgeschaltet. Tippen Sie auf den Kreis auf der Karte.</translation></message>
    <message><source>End</source><translation>Beenden</translation></message>
    <message><source>You are off the route</source><translation>Sie sind nicht mehr auf der Route</translation></message>
    <message><source>New route</source><translation>Neue Route</translation></message>
    <message><source>You have arrived</source><translation>Sie sind am Ziel</translation></message>
    <message><source>The way by car ends %1 from the goal.</source><translation>Der Weg mit dem Auto endet %1 vor dem Ziel.</translation></message>
</context>
<context>
    <name>Router</name>
    <message><source>your position</source><translation>Ihre Position</translation></message>
    <message><source>en</source><translation>de</translation></message>
</context>
<context>
    <name>SearchBar</name>
    <message><source>Address, place or coordinates</source><translation>Adresse, Ort oder Koordinaten</translation></message>
    <message><source>Nothing found</source><translation>Nichts gefunden</translation></message>
    <message><source>Clear</source><translation>Leeren</translation></message>
    <message><source>Not found here: %1</source><translation>Hier nicht gefunden: %1</translation></message>
    <message><source>%1 was not found. This is %2.</source><translation>%1 wurde nicht gefunden. Dies ist %2.</translation></message>
    <message><source>The house number was not found.</source><translation>Die Hausnummer wurde nicht gefunden.</translation></message>
    <message><source>%1 from the middle of the map</source><translation>%1 von der Kartenmitte</translation></message>
    <message><source>farther north</source><translation>weiter nördlich</translation></message>
    <message><source>farther south</source><translation>weiter südlich</translation></message>
    <message><source>farther east</source><translation>weiter östlich</translation></message>
    <message><source>farther west</source><translation>weiter westlich</translation></message>
    <message><source>The place of this house number is estimated.</source><translation>Die Lage dieser Hausnummer ist geschätzt.</translation></message>
    <message><source>Older observations</source><translation>Ältere Beobachtungen</translation></message>
</context>
<context>
    <name>Sheet</name>
    <message><source>Near %1</source><translation>Nahe %1</translation></message>
    <message><source>Close</source><translation>Schließen</translation></message>
    <message><source>%1 m</source><translation>%1 m</translation></message>
    <message><source>%1 km</source><translation>%1 km</translation></message>
</context>
<context>
    <name>SureButton</name>
    <message><source>Keep</source><translation>Behalten</translation></message>
</context>
<context>
    <name>Team</name>
    <message><source>The team's observations are on the map.</source><translation>Die Beobachtungen des Teams sind auf der Karte.</translation></message>
    <message><source>%1 (deleted)</source><translation>%1 (gelöscht)</translation></message>
    <message><source>A photo of %1</source><translation>Ein Foto von %1</translation></message>
    <message><source>Synced, but the service has refused some edits.</source><translation>Abgeglichen, aber der Dienst hat einige Änderungen abgelehnt.</translation></message>
    <message><source>Synced.</source><translation>Abgeglichen.</translation></message>
    <message><source>%1 cannot be deleted.</source><translation>%1 kann nicht gelöscht werden.</translation></message>
    <message><source>The service wants a sign-in where your password does not go. Ask for its right address.</source><translation>Der Dienst verlangt eine Anmeldung an einer Stelle, die Ihr Passwort nicht bekommt. Fragen Sie nach seiner richtigen Adresse.</translation></message>
    <message><source>The service does not accept this user and password.</source><translation>Der Dienst akzeptiert diesen Benutzer oder dieses Passwort nicht.</translation></message>
    <message><source>The service is out of order, or not at this address.</source><translation>Der Dienst ist gestört oder nicht unter dieser Adresse.</translation></message>
    <message><source>The service wants to know who you are.</source><translation>Der Dienst möchte wissen, wer Sie sind.</translation></message>
    <message><source>The service has refused this: %1</source><translation>Der Dienst hat das abgelehnt: %1</translation></message>
    <message><source>The connection broke off. Please try again.</source><translation>Die Verbindung ist abgebrochen. Bitte versuchen Sie es noch einmal.</translation></message>
    <message><source>There is no secure connection to %1.</source><translation>Zu %1 gibt es keine sichere Verbindung.</translation></message>
    <message><source>%1 cannot be reached. Check the connection and the address.</source><translation>%1 ist nicht zu erreichen. Prüfen Sie die Verbindung und die Adresse.</translation></message>
    <message><source>The answer is of no use. Check the address, whether the network wants a sign-in of its own, and whether this device is full.</source><translation>Die Antwort ist unbrauchbar. Prüfen Sie, ob die Adresse stimmt, ob das Netz eine eigene Anmeldung verlangt und ob dieses Gerät voll ist.</translation></message>
    <message><source>It could not be sent. Change it again, then sync.</source><translation>Sie konnte nicht gesendet werden. Ändern Sie sie noch einmal und gleichen Sie dann ab.</translation></message>
    <message><source>The photo cannot be read.</source><translation>Das Foto kann nicht gelesen werden.</translation></message>
</context>
<context>
    <name>TeamSheet</name>
    <message><source>Undo</source><translation>Zurücknehmen</translation></message>
    <message><source>Undo all</source><translation>Alles zurücknehmen</translation></message>
    <message><source>Undo for good</source><translation>Endgültig zurücknehmen</translation></message>
    <message><source>Cancel</source><translation>Abbrechen</translation></message>
    <message><source>Show</source><translation>Zeigen</translation></message>
    <message><source>Discard</source><translation>Verwerfen</translation></message>
    <message><source>Team</source><translation>Team</translation></message>
    <message><source>To share observations with colleagues, ask your office for the address of the team's feature service.</source><translation>Um Beobachtungen mit Kollegen zu teilen, fragen Sie Ihre Zentrale nach der Adresse des Feature-Dienstes, den Ihr Team nutzt.</translation></message>
    <message><source>Your own stay on this device until you open one and tap “Give to the team”.</source><translation>Ihre eigenen bleiben auf diesem Gerät, bis Sie eine öffnen und auf „Dem Team geben“ tippen.</translation></message>
    <message><source>Some of your edits have not been sent yet.</source><translation>Einige Ihrer Änderungen wurden noch nicht gesendet.</translation></message>
    <message><source>Sync</source><translation>Abgleichen</translation></message>
    <message><source>Download</source><translation>Herunterladen</translation></message>
    <message><source>User</source><translation>Benutzer</translation></message>
    <message><source>Password</source><translation>Passwort</translation></message>
    <message><source>Sign in</source><translation>Anmelden</translation></message>
    <message><source>Signed in as %1</source><translation>Angemeldet als %1</translation></message>
    <message><source>Sign out</source><translation>Abmelden</translation></message>
    <message><source>Leave the team? The edits that have not been sent will be lost.</source><translation>Das Team verlassen? Die Änderungen, die noch nicht gesendet wurden, gehen verloren.</translation></message>
    <message><source>Leave the team? Its observations will go from this device.</source><translation>Das Team verlassen? Seine Beobachtungen verschwinden von diesem Gerät.</translation></message>
    <message><source>Changes that you have begun stay, with their notes, until you discard them.</source><translation>Begonnene Änderungen bleiben samt ihren Notizen, bis Sie sie verwerfen.</translation></message>
    <message><source>Leave</source><translation>Verlassen</translation></message>
    <message><source>Leave …</source><translation>Verlassen …</translation></message>
    <message><source>Stay</source><translation>Bleiben</translation></message>
    <message><source>Discard for good</source><translation>Endgültig verwerfen</translation></message>
    <message><source>There is nothing to send.</source><translation>Es gibt nichts zu senden.</translation></message>
    <message><source>A colleague has deleted an observation, but your change of it is kept:</source><translation>Jemand hat eine Beobachtung gelöscht, aber Ihre Änderung daran ist noch da:</translation></message>
    <message><source>The team's observations are not here, but your change of one is kept:</source><translation>Die Beobachtungen des Teams sind nicht hier, aber Ihre Änderung an einer ist noch da:</translation></message>
    <message><source>If two people change the same observation, the one who syncs last wins.</source><translation>Ändern zwei dieselbe Beobachtung, gilt, was zuletzt abgeglichen wird.</translation></message>
    <message><source>Send again</source><translation>Erneut senden</translation></message>
    <message><source>Before changes and deletions can be undone, what is new must be sent or discarded.</source><translation>Änderungen und Löschungen können erst zurückgenommen werden, wenn alles Neue gesendet oder verworfen ist.</translation></message>
</context>
<context>
    <name>main</name>
    <message><source>The town cannot be copied to %1</source><translation>Die Stadt kann nicht nach %1 kopiert werden</translation></message>
    <message><source>The disk is full: it lacks %1 MB.</source><translation>Der Speicher ist voll: Es fehlen %1 MB.</translation></message>
    <message><source>Nothing can be written there.</source><translation>Dort kann nichts geschrieben werden.</translation></message>
    <message><source>Grid</source><translation>Gitter</translation></message>
    <message><source>Team</source><translation>Team</translation></message>
    <message><source>Add an observation</source><translation>Beobachtung hinzufügen</translation></message>
    <message><source>%1 is not on this map</source><translation>%1 liegt nicht auf dieser Karte</translation></message>
    <message><source>Deleted</source><translation>Gelöscht</translation></message>
    <message><source>Your observation is kept. To go on with it, tap “+”.</source><translation>Ihre Beobachtung bleibt erhalten. Tippen Sie auf „+“, um sie fortzusetzen.</translation></message>
    <message><source>Your change is kept. To go on with it, tap “Change” there.</source><translation>Ihre Änderung bleibt erhalten. Tippen Sie dort auf „Ändern“, um sie fortzusetzen.</translation></message>
    <message><source>Directions</source><translation>Route</translation></message>
    <message><source>Your position is not known yet. The map goes there once it is.</source><translation>Ihre Position ist noch nicht bekannt. Die Karte zeigt sie, sobald sie es ist.</translation></message>
    <message><source>No way there was found</source><translation>Es wurde kein Weg dorthin gefunden</translation></message>
    <message><source>The team gets it with the next sync</source><translation>Das Team bekommt sie beim nächsten Abgleich</translation></message>
    <message><source>Your observation is kept. To go on with it, tap “Team”.</source><translation>Ihre Beobachtung bleibt erhalten. Tippen Sie auf „Team“, um sie fortzusetzen.</translation></message>
    <message><source>Team: some of your edits have not been sent yet</source><translation>Team: Einige Ihrer Änderungen sind noch nicht gesendet</translation></message>
    <message><source>You are off the route</source><translation>Sie sind nicht mehr auf der Route</translation></message>
</context>
<context>
    <name>data</name>
    <message><source>Observations</source><translation>Beobachtungen</translation></message>
    <message><source>Places</source><translation>Orte</translation></message>
    <message><source>Buildings</source><translation>Gebäude</translation></message>
    <message><source>Kind</source><translation>Art</translation></message>
    <message><source>Name</source><translation>Name</translation></message>
    <message><source>Street</source><translation>Straße</translation></message>
    <message><source>Number</source><translation>Nummer</translation></message>
    <message><source>Seen</source><translation>Gesehen</translation></message>
    <message><source>Note</source><translation>Notiz</translation></message>
    <message><source>Tree</source><translation>Baum</translation></message>
    <message><source>Bird</source><translation>Vogel</translation></message>
    <message><source>Damage</source><translation>Schaden</translation></message>
    <message><source>Food</source><translation>Essen und Trinken</translation></message>
    <message><source>Health</source><translation>Gesundheit</translation></message>
    <message><source>Transport</source><translation>Verkehr</translation></message>
    <message><source>Shop</source><translation>Laden</translation></message>
    <message><source>Sight</source><translation>Sehenswürdigkeit</translation></message>
    <message><source>Service</source><translation>Dienstleistung</translation></message>
    <message><source>Landmark</source><translation>Wahrzeichen</translation></message>
    <message><source>Building</source><translation>Gebäude</translation></message>
</context>
<context>
    <name>notes</name>
    <message><source>Old oak on the rampart</source><translation>Alte Eiche auf dem Wall</translation></message>
    <message><source>Coots off the shore</source><translation>Blässhühner vor dem Ufer</translation></message>
    <message><source>Loose paving stones</source><translation>Lose Pflastersteine</translation></message>
</context>
<context>
    <name>TownMap</name>
    <message><source>Your position was last known at %1.</source><translation>Ihre Position war zuletzt um %1 bekannt.</translation></message>
    <message><source>Your position is not on this map, so the pin is in the middle.</source><translation>Ihre Position liegt nicht auf dieser Karte. Die Nadel steht in der Mitte.</translation></message>
    <message><source>Your position is not known, so the pin is in the middle of the map.</source><translation>Ihre Position ist nicht bekannt. Die Nadel steht in der Mitte der Karte.</translation></message>
</context>
</TS>
