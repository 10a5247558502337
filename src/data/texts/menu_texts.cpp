// All that the player reads, in the five languages. Pages name a text by its key.

#include "core/text/format.h"
#include "core/text/name_hash.h"
#include "data/data_set.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/data_names.h"
#include "resources/text/languages.h"
#include "resources/text/text_file.h"

#include <iterator>
#include <vector>

namespace Kovra
{
/// The numbers of the table's columns: English, French, Italian, German, Spanish.
static constexpr u32 kLanguages[] = {0, 1, 3, 2, 4};

namespace
{
struct TextRow
{
    const char *mKey;
    const char16_t *mTexts[std::size(kLanguages)]; // null: as in English
};
}

// Signs of pad buttons (gui/draw2d/button_glyphs.h).
#define PAD_A u"\uE802"
#define PAD_B u"\uE803"
#define PAD_START u"\uE809"
#define LEFT_STICK u"\uE810"
#define RIGHT_STICK u"\uE811"
#define MOUSE u"\uE813"
#define SMALL u"\uE0000.78\uE000" // at the beginning of a text

// clang-format off
static constexpr TextRow kMenuTexts[] = {
    {"Game.Name", {u"G\u202FR\u202FA\u202FV\u202FE\u202FC\u202FA\u202FL\u202FL"}},
    {"Engine.Name", {u"K O V R A"}},
    {"Engine.Line", {u"engine", u"moteur", u"motore", u"Engine", u"motor"}},

    {"Title.PressKey", {u"Press Enter", u"Appuyez sur Entrée", u"Premi Invio", u"Eingabetaste drücken", u"Pulsa Intro"}},
    {"Title.PressPad", {u"Press " PAD_A, u"Appuyez sur " PAD_A, u"Premi " PAD_A, PAD_A u" drücken", u"Pulsa " PAD_A}},

    {"Main.Play", {u"Enter the fort", u"Entrer dans le fort", u"Entra nel forte", u"Die Festung betreten",
                   u"Entrar en el fuerte"}},
    {"Main.Career", {u"Career", u"Carrière", u"Carriera", u"Laufbahn", u"Trayectoria"}},
    {"Main.Options", {u"Options", u"Options", u"Opzioni", u"Optionen", u"Opciones"}},
    {"Main.Quit", {u"Quit", u"Quitter", u"Esci", u"Beenden", u"Salir"}},

    {"Loading", {u"Loading", u"Chargement", u"Caricamento", u"Wird geladen", u"Cargando"}},
    {"Loading.Keys", {u"W A S D to move    " MOUSE u" to look around    Esc to pause",
                      u"W A S D pour avancer    " MOUSE u" pour regarder    Échap pour la pause",
                      u"W A S D per muoverti    " MOUSE u" per guardarti intorno    Esc per la pausa",
                      u"W A S D zum Bewegen    " MOUSE u" zum Umsehen    Esc für Pause",
                      u"W A S D para moverte    " MOUSE u" para mirar    Esc para pausar"}},
    {"Loading.More", {u"\uE837\uE85B to sprint    \uE838 to crouch    \uE828 to aim    \uE83B to fire",
                      u"\uE837\uE85B pour sprinter    \uE838 pour s'accroupir    \uE828 pour viser    \uE83B pour tirer",
                      u"\uE837\uE85B per scattare    \uE838 per accovacciarti    \uE828 per mirare    \uE83B per sparare",
                      u"\uE837\uE85B zum Sprinten    \uE838 zum Ducken    \uE828 zum Zielen    \uE83B zum Schießen",
                      u"\uE837\uE85B para esprintar    \uE838 para agacharte    \uE828 para apuntar    \uE83B para disparar"}},
    {"Loading.Pad", {LEFT_STICK u" to move    " RIGHT_STICK u" to look around    " PAD_START u" to pause",
                     LEFT_STICK u" pour avancer    " RIGHT_STICK u" pour regarder    " PAD_START u" pour la pause",
                     LEFT_STICK u" per muoverti    " RIGHT_STICK u" per guardarti intorno    " PAD_START u" per la pausa",
                     LEFT_STICK u" zum Bewegen    " RIGHT_STICK u" zum Umsehen    " PAD_START u" für Pause",
                     LEFT_STICK u" para moverte    " RIGHT_STICK u" para mirar    " PAD_START u" para pausar"}},

    // What keys do. The signs are those of the actions, as the player has bound them: 0xE81A and the action's number.
    {"Keys.Move", {u"Move", u"Avancer", u"Muoversi", u"Bewegen", u"Moverse"}},
    {"Keys.Move.Pad", {LEFT_STICK}},
    {"Keys.Look", {u"Look around", u"Regarder", u"Guardarsi intorno", u"Umsehen", u"Mirar"}},
    {"Keys.Look.Sign", {MOUSE}},
    {"Keys.Look.Pad", {RIGHT_STICK}},
    {"Keys.Sprint", {u"Sprint", u"Sprinter", u"Scattare", u"Sprinten", u"Esprintar"}},
    {"Keys.Sprint.Sign", {u"\uE837 \uE85B"}},
    {"Keys.Crouch", {u"Crouch", u"S'accroupir", u"Accovacciarsi", u"Ducken", u"Agacharse"}},
    {"Keys.Crouch.Sign", {u"\uE838"}},
    {"Keys.LieDown", {u"Lie down", u"Se coucher", u"Sdraiarsi", u"Hinlegen", u"Tumbarse"}},
    {"Keys.LieDown.Sign", {u"\uE839"}},
    {"Keys.Vault", {u"Vault a low wall", u"Franchir un muret", u"Scavalcare un muretto", u"Über eine niedrige Mauer", u"Saltar un muro bajo"}},
    {"Keys.Vault.Sign", {u"\uE83F"}},
    {"Keys.Cover", {u"Take cover", u"Se mettre à couvert", u"Mettersi al riparo", u"In Deckung gehen", u"Ponerse a cubierto"}},
    {"Keys.Cover.Sign", {u"\uE848"}},
    {"Keys.Aim", {u"Aim", u"Viser", u"Mirare", u"Zielen", u"Apuntar"}},
    {"Keys.Aim.Sign", {u"\uE828"}},
    {"Keys.Scope", {u"Look through the scope", u"Regarder dans la lunette", u"Usare il mirino telescopico", u"Durch das Zielfernrohr sehen", u"Usar la mira telescópica"}},
    {"Keys.Scope.Sign", {u"\uE855"}},
    {"Keys.Fire", {u"Fire", u"Tirer", u"Sparare", u"Schießen", u"Disparar"}},
    {"Keys.Fire.Sign", {u"\uE83B"}},
    {"Keys.Reload", {u"Reload", u"Recharger", u"Ricaricare", u"Nachladen", u"Recargar"}},
    {"Keys.Reload.Sign", {u"\uE83A"}},
    {"Keys.Weapons", {u"Rifle, pistol", u"Fusil, pistolet", u"Fucile, pistola", u"Gewehr, Pistole", u"Fusil, pistola"}},
    {"Keys.Weapons.Sign", {u"\uE831 \uE832 \uE830"}},
    {"Keys.Throw", {u"Throw a grenade", u"Lancer une grenade", u"Lanciare una granata", u"Granate werfen", u"Lanzar una granada"}},
    {"Keys.Throw.Sign", {u"\uE83D"}},
    {"Keys.Binoculars", {u"Binoculars", u"Jumelles", u"Binocolo", u"Fernglas", u"Prismáticos"}},
    {"Keys.Binoculars.Sign", {u"\uE859"}},
    {"Keys.Use", {u"Use, take", u"Utiliser, prendre", u"Usare, prendere", u"Benutzen, nehmen", u"Usar, coger"}},
    {"Keys.Use.Sign", {u"\uE84B"}},
    {"Keys.Shoulder", {u"Over the other shoulder", u"Par l'autre épaule", u"Dall'altra spalla", u"Über die andere Schulter", u"Por el otro hombro"}},
    {"Keys.Shoulder.Sign", {u"\uE849"}},
    {"Keys.Map", {u"Objectives, map", u"Objectifs, carte", u"Obiettivi, mappa", u"Ziele, Karte", u"Objetivos, mapa"}},
    {"Keys.Map.Sign", {u"\uE840"}},
    {"Keys.Forward", {u"Forward", u"Avancer", u"Avanti", u"Vorwärts", u"Adelante"}},
    {"Keys.Backwards", {u"Backwards", u"Reculer", u"Indietro", u"Rückwärts", u"Atrás"}},
    {"Keys.Left", {u"To the left", u"À gauche", u"A sinistra", u"Nach links", u"A la izquierda"}},
    {"Keys.Right", {u"To the right", u"À droite", u"A destra", u"Nach rechts", u"A la derecha"}},
    {"Keys.Walk", {u"Walk slowly", u"Marcher lentement", u"Camminare piano", u"Langsam gehen", u"Caminar despacio"}},
    {"Keys.Rifle", {u"Rifle", u"Fusil", u"Fucile", u"Gewehr", u"Fusil"}},
    {"Keys.Pistol", {u"Pistol", u"Pistolet", u"Pistola", u"Pistole", u"Pistola"}},
    {"Keys.Grenade", {u"Grenades", u"Grenades", u"Granate", u"Granaten", u"Granadas"}},
    {"Keys.Mine", {u"Mines", u"Mines", u"Mine", u"Minen", u"Minas"}},
    {"Keys.NextItem", {u"Next item", u"Objet suivant", u"Oggetto successivo", u"Nächster Gegenstand", u"Objeto siguiente"}},
    {"Keys.PadLayout", {u"Layout of the pad", u"Disposition de la manette", u"Disposizione del pad", u"Belegung des Pads", u"Disposición del mando"}},
    {"PadLayout.Standard", {u"Standard", u"Standard", u"Standard", u"Standard", u"Estándar"}},
    {"PadLayout.Sticks", {u"Sticks swapped", u"Sticks inversés", u"Levette scambiate", u"Sticks vertauscht", u"Sticks al revés"}},
    {"PadLayout.Triggers", {u"Triggers swapped", u"Gâchettes inv.", u"Grilletti scambiati", u"Trigger vertauscht", u"Gatillos al revés"}},
    {"Keys.Press", {u"Press the new key or mouse button", u"Appuyez sur la nouvelle touche", u"Premi il nuovo tasto",
                    u"Drücke die neue Taste oder Maustaste", u"Pulsa la nueva tecla"}},
    {"Keys.Press.Note", {u"Esc leaves it as it is", u"Échap pour ne rien changer", u"Esc per non cambiare nulla",
                         u"Esc lässt alles, wie es ist", u"Esc para no cambiar nada"}},

    {"Pause.Heading", {u"Paused", u"Pause", u"In pausa", u"Pause", u"En pausa"}},
    {"Pause.Resume", {u"Resume", u"Reprendre", u"Riprendi", u"Fortsetzen", u"Reanudar"}},
    {"Pause.Restart", {u"Restart", u"Recommencer", u"Ricomincia", u"Neu beginnen", u"Reiniciar"}},
    {"Pause.Options", {u"Options", u"Options", u"Opzioni", u"Optionen", u"Opciones"}},
    {"Pause.Leave", {u"Leave to the main menu", u"Retour au menu principal", u"Torna al menu principale",
                     u"Zurück zum Hauptmenü", u"Volver al menú principal"}},
    {"Pause.Quit", {u"Quit the game", u"Quitter le jeu", u"Esci dal gioco", u"Spiel beenden", u"Salir del juego"}},

    {"Main.Difficulty", {u"Difficulty", u"Difficulté", u"Difficoltà", u"Schwierigkeit", u"Dificultad"}},
    {"Difficulty.easy", {u"Easy", u"Facile", u"Facile", u"Leicht", u"Fácil"}},
    {"Difficulty.medium", {u"Medium", u"Moyenne", u"Media", u"Mittel", u"Media"}},
    {"Difficulty.hard", {u"Hard", u"Difficile", u"Difficile", u"Schwer", u"Difícil"}},
    {"Difficulty.easy.Note", {u"They shoot badly, and wounds heal fast.",
                              u"Ils tirent mal, et les blessures guérissent vite.",
                              u"Sparano male e le ferite guariscono in fretta.",
                              u"Sie schießen schlecht, und Wunden heilen schnell.",
                              u"Disparan mal y las heridas sanan pronto."}},
    {"Difficulty.medium.Note", {u"Keep behind cover, and mind the wind on long shots.",
                                u"Restez à couvert et pensez au vent de loin.",
                                u"Resta al riparo e bada al vento da lontano.",
                                u"Bleib in Deckung, und achte auf weite Schüsse auf den Wind.",
                                u"Cúbrete y cuenta con el viento en los tiros largos."}},
    {"Difficulty.hard.Note", {u"They notice you sooner and hit harder. Wounds heal slowly.",
                              u"Ils vous repèrent plus tôt et frappent plus fort. On guérit lentement.",
                              u"Ti notano prima e colpiscono più forte. Si guarisce lentamente.",
                              u"Sie bemerken dich früher und treffen härter. Wunden heilen langsam.",
                              u"Te ven antes y hieren más. Las heridas sanan despacio."}},

    {"Options.Heading", {u"Options", u"Options", u"Opzioni", u"Optionen", u"Opciones"}},
    {"Options.Display", {u"Display", u"Affichage", u"Schermo", u"Anzeige", u"Pantalla"}},
    {"Options.Quality", {u"Picture quality", u"Qualité d'image", u"Qualità dell'immagine", u"Bildqualität", u"Calidad de imagen"}},
    {"Options.Sound", {u"Sound", u"Son", u"Audio", u"Ton", u"Sonido"}},
    {"Options.Controls", {u"Controls", u"Commandes", u"Comandi", u"Steuerung", u"Controles"}},
    {"Options.Reset", {u"Back to the defaults", u"Valeurs par défaut", u"Valori predefiniti", u"Standardwerte", u"Valores predeterminados"}},
    {"Options.Keys", {u"Keys and pad", u"Touches et manette", u"Tasti e pad", u"Tasten und Pad", u"Teclas y mando"}},
    {"Options.Back", {u"Back", u"Retour", u"Indietro", u"Zurück", u"Atrás"}},
    {"Display.Resolution", {u"Resolution", u"Résolution", u"Risoluzione", u"Auflösung", u"Resolución"}},
    {"Display.ApplyResolution", {u"Use this resolution", u"Appliquer la résolution", u"Usa questa risoluzione", u"Auflösung übernehmen", u"Usar esta resolución"}},
    {"Display.Brightness", {u"Brightness", u"Luminosité", u"Luminosità", u"Helligkeit", u"Brillo"}},
    {"Display.Textures", {u"Textures", u"Textures", u"Texture", u"Texturen", u"Texturas"}},
    {"Display.Distance", {u"Detail in the distance", u"Détails au loin", u"Dettagli in lontananza", u"Details in der Ferne", u"Detalle a lo lejos"}},
    {"Display.Supersampling", {u"Supersampling", u"Suréchantillonnage", u"Supercampionamento", u"Supersampling", u"Supermuestreo"}},
    {"Display.Preset", {u"Overall detail", u"Niveau général", u"Livello generale", u"Gesamtqualität", u"Nivel general"}},
    {"Display.Shadows", {u"Shadows", u"Ombres", u"Ombre", u"Schatten", u"Sombras"}},
    {"Display.AntiAliasing", {u"Smooth edges", u"Anticrénelage", u"Anti-aliasing", u"Kantenglättung", u"Suavizado de bordes"}},
    {"Display.Anisotropy", {u"Texture filter", u"Filtrage anisotrope", u"Filtro anisotropico", u"Anisotrope Filterung", u"Filtro anisotrópico"}},
    {"Display.Occlusion", {u"Dark corners", u"Occlusion ambiante", u"Occlusione ambientale", u"Umgebungsverdeckung", u"Oclusión ambiental"}},
    {"Display.MotionBlur", {u"Motion blur", u"Flou de mouvement", u"Sfocatura di movimento", u"Bewegungsunschärfe", u"Desenfoque de movimiento"}},
    {"Display.VerticalSync", {u"Wait for the screen", u"Synchro verticale", u"Sincronia verticale", u"Vertikale Synchronisation", u"Sincronía vertical"}},
    {"Display.MouseLag", {u"Reduce mouse lag", u"Souris plus réactive", u"Mouse più reattivo", u"Schnellere Maus", u"Ratón más rápido"}},
    {"Sound.Effects", {u"Effects", u"Effets", u"Effetti", u"Geräusche", u"Efectos"}},
    {"Sound.Music", {u"Music", u"Musique", u"Musica", u"Musik", u"Música"}},
    {"Sound.Speech", {u"Speech", u"Voix", u"Voci", u"Sprache", u"Voces"}},
    {"Controls.SpeedX", {u"Look speed, sideways", u"Regard, horizontal", u"Sguardo, orizzontale", u"Umsehen, seitwärts", u"Mirar, a los lados"}},
    {"Controls.SpeedY", {u"Look speed, up and down", u"Regard, vertical", u"Sguardo, verticale", u"Umsehen, auf und ab", u"Mirar, arriba y abajo"}},
    {"Controls.ScopeSpeedX", {u"In the scope, sideways", u"Lunette, horizontal", u"Mirino, orizzontale", u"Zielfernrohr, seitwärts", u"Mira, a los lados"}},
    {"Controls.ScopeSpeedY", {u"In the scope, up and down", u"Lunette, vertical", u"Mirino, verticale", u"Zielfernrohr, auf und ab", u"Mira, arriba y abajo"}},
    {"Controls.Invert", {u"Invert up and down", u"Inverser haut et bas", u"Inverti su e giù", u"Oben und unten tauschen", u"Invertir arriba y abajo"}},
    {"Controls.Accelerate", {u"Mouse accelerates", u"Accélération de la souris", u"Accelera il mouse", u"Maus beschleunigt", u"Acelerar el ratón"}},
    {"Controls.Smooth", {u"Smooth the mouse", u"Lisser la souris", u"Ammorbidisci il mouse", u"Maus glätten", u"Suavizar el ratón"}},
    {"Controls.Centre", {u"Level the view by itself", u"Recentrer la vue", u"Raddrizza la vista", u"Blick selbst ausrichten", u"Nivelar la vista sola"}},
    {"Controls.Vibration", {u"Pad vibrates", u"Vibrations de la manette", u"Vibrazione del pad", u"Pad vibriert", u"Vibración del mando"}},
    {"Controls.BulletCams", {u"Follow good shots", u"Suivre les beaux tirs", u"Segui i bei colpi", u"Gute Schüsse verfolgen", u"Seguir los buenos tiros"}},
    {"Level.Off", {u"Off", u"Non", u"No", u"Aus", u"No"}},
    {"Level.On", {u"On", u"Oui", u"Sì", u"An", u"Sí"}},
    {"Level.Low", {u"Low", u"Bas", u"Basso", u"Niedrig", u"Bajo"}},
    {"Level.Medium", {u"Medium", u"Moyen", u"Medio", u"Mittel", u"Medio"}},
    {"Level.High", {u"High", u"Élevé", u"Alto", u"Hoch", u"Alto"}},
    {"Level.Ultra", {u"Very high", u"Très élevé", u"Molto alto", u"Sehr hoch", u"Muy alto"}},
    {"Level.Custom", {u"Custom", u"Personnalisé", u"Personalizzato", u"Eigene", u"A medida"}},
    {"Level.Supersampling1", {u"2.25 ×", u"2,25 ×", u"2,25 ×", u"2,25 ×", u"2,25 ×"}},
    {"Level.Supersampling2", {u"4 ×"}},
    {"Sign.Less", {u"<"}},
    {"Sign.More", {u">"}},

    {"GameOver.Heading", {u"You have fallen", u"Vous êtes tombé", u"Sei caduto", u"Du bist gefallen", u"Has caído"}},
    {"GameOver.TryAgain", {u"Try again", u"Réessayer", u"Riprova", u"Noch einmal versuchen", u"Volver a intentarlo"}},
    {"MissionComplete.Heading", {u"The fort is yours", u"Le fort est à vous", u"Il forte è tuo", u"Die Festung ist dein", u"El fuerte es tuyo"}},
    {"MissionComplete.Text", {u"The column crossed at first light. The lamp was still burning.",
                              u"La colonne a traversé à l’aube. La lampe brûlait encore.",
                              u"La colonna è passata all’alba. La lampada ardeva ancora.",
                              u"Die Kolonne kam beim ersten Licht herüber. Die Lampe brannte noch.",
                              u"La columna cruzó al amanecer. La lámpara seguía encendida."}},
    {"Career.All", {u"All games", u"Toutes les parties", u"Tutte le partite", u"Alle Spiele", u"Todas las partidas"}},
    {"Career.Campaign", {u"Alone and with friends", u"Seul et entre amis", u"Da solo e con amici", u"Allein und mit Freunden", u"Solo y con amigos"}},
    {"Career.Adversarial", {u"Against others", u"Contre d’autres", u"Contro altri", u"Gegen andere", u"Contra otros"}},
    {"Stat.1040", {u"Enemies killed", u"Ennemis tués", u"Nemici uccisi", u"Getötete Feinde", u"Enemigos muertos"}},
    {"Stat.1041", {u"Marks set", u"Marques posées", u"Segni messi", u"Gesetzte Zeichen", u"Marcas puestas"}},
    {"Stat.1044", {u"Shots fired", u"Coups tirés", u"Colpi sparati", u"Abgegebene Schüsse", u"Disparos hechos"}},
    {"Stat.1047", {u"Best shot", u"Meilleur tir", u"Colpo migliore", u"Bester Schuss", u"Mejor disparo"}},
    {"Stat.1048", {u"Shots in the head", u"Tirs à la tête", u"Colpi alla testa", u"Kopfschüsse", u"Tiros a la cabeza"}},
    {"Stat.1071", {u"Own deaths", u"Morts", u"Morti", u"Eigene Tode", u"Muertes propias"}},
    {"Stat.1073", {u"Killed through the scope", u"Tués à la lunette", u"Uccisi col mirino", u"Durchs Zielfernrohr", u"Muertes con la mira"}},
    {"Stat.1074", {u"Killed with a mark", u"Tués sous une marque", u"Uccisi con un segno", u"Mit einem Zeichen getötet", u"Muertes con marca"}},
    {"Stat.1075", {u"Time", u"Temps", u"Tempo", u"Zeit", u"Tiempo"}},
    {"Stat.1082", {u"Score", u"Score", u"Punteggio", u"Punkte", u"Puntuación"}},
    {"Stat.1086", {u"Farthest kill (m)", u"Tué le plus loin (m)", u"Ucciso più lontano (m)", u"Weitester Treffer (m)", u"Muerte más lejana (m)"}},
    {"Stat.1087", {u"Way on foot (m)", u"Chemin parcouru (m)", u"Strada percorsa (m)", u"Weg zu Fuß (m)", u"Camino recorrido (m)"}},
    {"Stat.1004", {u"Enemies killed", u"Ennemis tués", u"Nemici uccisi", u"Getötete Feinde", u"Enemigos muertos"}},
    {"Stat.1011", {u"Score", u"Score", u"Punteggio", u"Punkte", u"Puntuación"}},
    {"Stat.1012", {u"Best shot", u"Meilleur tir", u"Colpo migliore", u"Bester Schuss", u"Mejor disparo"}},
    {"Stat.1014", {u"Farthest kill (m)", u"Tué le plus loin (m)", u"Ucciso più lontano (m)", u"Weitester Treffer (m)", u"Muerte más lejana (m)"}},
    {"Stat.1016", {u"Way on foot", u"Chemin parcouru", u"Strada percorsa", u"Weg zu Fuß", u"Camino recorrido"}},
    {"Stat.1019", {u"Shots in the head", u"Tirs à la tête", u"Colpi alla testa", u"Kopfschüsse", u"Tiros a la cabeza"}},
    {"Stat.1020", {u"Killed through the scope", u"Tués à la lunette", u"Uccisi col mirino", u"Durchs Zielfernrohr", u"Muertes con la mira"}},
    {"Stat.1023", {u"Time", u"Temps", u"Tempo", u"Zeit", u"Tiempo"}},
    {"Stat.1034", {u"Shots that hit", u"Tirs au but", u"Colpi a segno", u"Treffer", u"Disparos acertados"}},
    {"MissionComplete.Continue", {u"Go on", u"Continuer", u"Continua", u"Weiter", u"Continuar"}},
    {"MissionComplete.Again", {u"Play it again", u"Rejouer", u"Gioca ancora", u"Noch einmal spielen", u"Jugar de nuevo"}},
    {"GameOver.Restart", {u"From the beginning", u"Depuis le début", u"Dall’inizio", u"Von Anfang an", u"Desde el principio"}},

    // What the player is shown while he plays. Weapons have their own names as keys.
    {"rifle", {u"Long rifle", u"Fusil long", u"Fucile lungo", u"Langes Gewehr", u"Fusil largo"}},
    {"pistol", {u"Pistol", u"Pistolet", u"Pistola", u"Pistole", u"Pistola"}},
    {"submachine_gun", {u"Submachine gun", u"Pistolet-mitrailleur", u"Mitra", u"Maschinenpistole", u"Subfusil"}},
    {"shotgun", {u"Shotgun", u"Fusil de chasse", u"Fucile a pompa", u"Schrotflinte", u"Escopeta"}},
    {"old_rifle", {u"Old rifle", u"Vieux fusil", u"Vecchio fucile", u"Altes Gewehr", u"Fusil viejo"}},
    {"rampart_gun", {u"Rampart gun", u"Mitrailleuse de rempart", u"Mitragliatrice da bastione", u"Wallgeschütz", u"Ametralladora de muralla"}},
    {"machine_gun", {u"Machine gun", u"Mitrailleuse", u"Mitragliatrice", u"Maschinengewehr", u"Ametralladora"}},
    {"binoculars", {u"Binoculars", u"Jumelles", u"Binocolo", u"Fernglas", u"Prismáticos"}},
    {"grenade", {u"Grenade", u"Grenade", u"Granata", u"Handgranate", u"Granada"}},
    {"mine", {u"Mine", u"Mine", u"Mina", u"Mine", u"Mina"}},
    {"tripmine", {u"Trip-mine", u"Mine à fil", u"Mina a strappo", u"Stolperdrahtmine", u"Mina de alambre"}},
    {"satchel", {u"Satchel charge", u"Charge explosive", u"Carica esplosiva", u"Sprengladung", u"Carga explosiva"}},
    {"bandage", {u"Bandage", u"Bandage", u"Benda", u"Verband", u"Venda"}},
    {"Prompt.Reload", {u"\uE83A  Reload", u"\uE83A  Recharger", u"\uE83A  Ricarica", u"\uE83A  Nachladen", u"\uE83A  Recargar"}},
    {"Prompt.Vault", {u"\uE83F  Vault", u"\uE83F  Franchir", u"\uE83F  Scavalca", u"\uE83F  Hinüberspringen", u"\uE83F  Saltar"}},
    {"Prompt.Climb", {u"\uE83F  Climb up", u"\uE83F  Grimper", u"\uE83F  Sali", u"\uE83F  Hinaufklettern", u"\uE83F  Trepar"}},
    {"Prompt.Cover", {u"\uE848  Take cover", u"\uE848  Se mettre à couvert", u"\uE848  Mettiti al riparo", u"\uE848  In Deckung gehen", u"\uE848  Cubrirse"}},
    {"Prompt.KillSilently", {u"\uE84B  Kill silently", u"\uE84B  Tuer en silence", u"\uE84B  Uccidi in silenzio", u"\uE84B  Lautlos töten", u"\uE84B  Matar en silencio"}},
    {"Prompt.SearchBody", {u"\uE84B  Search the body", u"\uE84B  Fouiller le corps", u"\uE84B  Perquisisci il corpo", u"\uE84B  Leiche durchsuchen", u"\uE84B  Registrar el cuerpo"}},
    {"Prompt.CarryBody", {u"\uE84B  Carry the body", u"\uE84B  Porter le corps", u"\uE84B  Porta via il corpo", u"\uE84B  Leiche tragen", u"\uE84B  Cargar el cuerpo"}},
    {"Prompt.DropBody", {u"\uE84B  Put the body down", u"\uE84B  Poser le corps", u"\uE84B  Posa il corpo", u"\uE84B  Leiche ablegen", u"\uE84B  Dejar el cuerpo"}},
    {"Prompt.ManGun", {u"\uE84B  Man the gun", u"\uE84B  Servir la mitrailleuse", u"\uE84B  Usa la mitragliatrice", u"\uE84B  Ans Geschütz", u"\uE84B  Usar la ametralladora"}},
    {"Prompt.LeaveGun", {u"\uE84B  Leave the gun", u"\uE84B  Quitter la mitrailleuse", u"\uE84B  Lascia la mitragliatrice", u"\uE84B  Vom Geschütz weg", u"\uE84B  Dejar la ametralladora"}},
    {"Prompt.Revive", {u"\uE847  Hold to help him up", u"\uE847  Maintenir pour le relever", u"\uE847  Tieni premuto per rialzarlo", u"\uE847  Halten, um ihm aufzuhelfen", u"\uE847  Mantener para levantarlo"}},
    {"Prompt.Emerge", {u"\uE828  Lean out and aim", u"\uE828  Se découvrir et viser", u"\uE828  Sporgiti e mira", u"\uE828  Hervorkommen und zielen", u"\uE828  Asomarse y apuntar"}},
    {"Prompt.LeaveCover", {u"\uE848  Leave the cover", u"\uE848  Quitter l’abri", u"\uE848  Lascia il riparo", u"\uE848  Deckung verlassen", u"\uE848  Dejar la cobertura"}},
    {"Prompt.CancelItem", {u"\uE85A  Put it away", u"\uE85A  Ranger", u"\uE85A  Metti via", u"\uE85A  Wegstecken", u"\uE85A  Guardar"}},

    {"Down.Waits", {u"You are down. A friend can help you up.", u"Vous êtes à terre. Un ami peut vous relever.", u"Sei a terra. Un amico può rialzarti.", u"Du liegst am Boden. Ein Freund kann dir aufhelfen.", u"Has caído. Un amigo puede levantarte."}},

    {"Stance.NoRoomToStand", {u"No room to stand up", u"Pas la place de se lever", u"Non c’è spazio per alzarsi", u"Kein Platz zum Aufstehen", u"No hay sitio para levantarse"}},
    {"Stance.NoRoomToCrouch", {u"No room to get up", u"Pas la place de se redresser", u"Non c’è spazio per tirarsi su", u"Kein Platz zum Aufrichten", u"No hay sitio para incorporarse"}},
    {"Stance.NoRoomToLie", {u"No room to lie down", u"Pas la place de se coucher", u"Non c’è spazio per sdraiarsi", u"Kein Platz zum Hinlegen", u"No hay sitio para tumbarse"}},
    {"Prompt.ReloadSooner", {u"\uE83A  Reload before the last shot", u"\uE83A  Rechargez avant le dernier coup", u"\uE83A  Ricarica prima dell’ultimo colpo", u"\uE83A  Vor dem letzten Schuss nachladen", u"\uE83A  Recarga antes del último disparo"}},
    {"Prompt.HoldBreath", {u"\uE846  Hold your breath", u"\uE846  Retenir son souffle", u"\uE846  Trattieni il respiro", u"\uE846  Luft anhalten", u"\uE846  Contener la respiración"}},
    {"Prompt.Concentrate", {u"\uE846  Hold your breath and concentrate", u"\uE846  Retenir son souffle et se concentrer", u"\uE846  Trattieni il respiro e concentrati", u"\uE846  Luft anhalten und konzentrieren", u"\uE846  Contener la respiración y concentrarse"}},
    {"Prompt.BreatheOut", {u"\uE846  Breathe out", u"\uE846  Expirer", u"\uE846  Espira", u"\uE846  Ausatmen", u"\uE846  Exhalar"}},
    {"Prompt.Take", {u"\uE84C  Take: %s", u"\uE84C  Prendre : %s", u"\uE84C  Prendi: %s", u"\uE84C  Nehmen: %s", u"\uE84C  Coger: %s"}},
    {"Shot.Kill", {u"Enemy killed", u"Ennemi tué", u"Nemico ucciso", u"Feind getötet", u"Enemigo muerto"}},
    {"Shot.Head", {u"Shot in the head", u"Tir à la tête", u"Colpo alla testa", u"Kopfschuss", u"Tiro a la cabeza"}},
    {"Shot.Explosion", {u"Blown up", u"Soufflé par l'explosion", u"Fatto saltare", u"Gesprengt", u"Volado"}},
    {"Shot.Several", {u"%u with one shot", u"%u d'un seul tir", u"%u con un colpo", u"%u mit einem Schuss", u"%u de un tiro"}},
    {"Taken.Item", {u"+%u  %s"}},
    {"Taken.Rounds", {u"+%u rounds  %s", u"+%u cartouches  %s", u"+%u colpi  %s", u"+%u Patronen  %s", u"+%u balas  %s"}},
    {"Tagging.Mark", {u"\uE83B  Mark", u"\uE83B  Marquer", u"\uE83B  Segna", u"\uE83B  Markieren", u"\uE83B  Marcar"}},
    {"Tagging.Unmark", {u"\uE83B  Unmark", u"\uE83B  Effacer la marque", u"\uE83B  Togli il segno", u"\uE83B  Markierung löschen", u"\uE83B  Quitar la marca"}},
    {"Tagging.Enemy", {u"Enemy", u"Ennemi", u"Nemico", u"Feind", u"Enemigo"}},
    {"Tagging.Friend", {u"Friend", u"Ami", u"Amico", u"Freund", u"Amigo"}},
    {"Tagging.Calm", {u"Knows of nobody", u"Ne se doute de rien", u"Non sospetta nulla", u"Ahnt nichts", u"No sospecha nada"}},
    {"Tagging.Suspicious", {u"Suspicious", u"Méfiant", u"Sospettoso", u"Misstrauisch", u"Sospecha"}},
    {"Tagging.Fighting", {u"Fighting", u"Au combat", u"In combattimento", u"Kämpft", u"En combate"}},
    {"Tagging.Searching", {u"Searching", u"Cherche", u"In cerca", u"Sucht", u"Buscando"}},

    {Names::kLeaveQuestion, {u"Leave to the main menu?\nProgress that isn’t saved will be lost.",
                             u"Retourner au menu principal\u202F?\nLa progression non sauvegardée sera perdue.",
                             u"Tornare al menu principale?\nI progressi non salvati andranno persi.",
                             u"Zum Hauptmenü zurückkehren?\nNicht gespeicherter Fortschritt geht verloren.",
                             u"¿Volver al menú principal?\nSe perderá el progreso no guardado."}},
    {Names::kRestartQuestion, {u"Restart the level from its beginning?",
                               u"Recommencer le niveau depuis le début\u202F?",
                               u"Ricominciare il livello dall’inizio?",
                               u"Das Level von vorn beginnen?",
                               u"¿Reiniciar el nivel desde el principio?"}},
    {Names::kRestartPastCheckpointQuestion,
     {u"Restart the level from its beginning?\nYour checkpoint will be lost.",
      u"Recommencer le niveau depuis le début\u202F?\nLe point de contrôle sera perdu.",
      u"Ricominciare il livello dall’inizio?\nIl checkpoint andrà perso.",
      u"Das Level von vorn beginnen?\nDer Kontrollpunkt geht verloren.",
      u"¿Reiniciar el nivel desde el principio?\nSe perderá el punto de control."}},
    {Names::kCheckpointQuestion, {u"Go back to the last checkpoint?",
                                  u"Revenir au dernier point de contrôle\u202F?",
                                  u"Tornare all’ultimo checkpoint?",
                                  u"Zum letzten Kontrollpunkt zurückkehren?",
                                  u"¿Volver al último punto de control?"}},
    {Names::kQuitQuestion, {u"Do you want to quit the game?", u"Voulez-vous quitter le jeu\u202F?",
                            u"Vuoi uscire dal gioco?", u"Möchtest du das Spiel beenden?", u"¿Quieres salir del juego?"}},
    {Names::kKeepSettingsQuestion, {u"Keep these settings?", u"Conserver ces réglages\u202F?",
                                    u"Mantenere queste impostazioni?", u"Diese Einstellungen behalten?",
                                    u"¿Conservar estos ajustes?"}},
    {Names::kKeepResolutionQuestion, {u"Keep this resolution?\nThe old one comes back by itself.",
                                      u"Conserver cette résolution\u202F?\nL’ancienne revient d’elle-même.",
                                      u"Mantenere questa risoluzione?\nQuella precedente torna da sola.",
                                      u"Diese Auflösung behalten?\nDie alte kommt von selbst zurück.",
                                      u"¿Conservar esta resolución?\nLa anterior vuelve por sí sola."}},
    {Names::kTakeKeyQuestion, {u"This key does something else already.\nUse it for this instead?",
                               u"Cette touche sert déjà à autre chose.\nL’utiliser pour ceci\u202F?",
                               u"Questo tasto serve già ad altro.\nUsarlo per questo?",
                               u"Diese Taste tut schon etwas anderes.\nStattdessen hierfür nehmen?",
                               u"Esta tecla ya hace otra cosa.\n¿Usarla para esto?"}},
    {Names::kResetControlsQuestion, {u"Set the controls back to their defaults?",
                                     u"Rétablir les commandes par défaut\u202F?",
                                     u"Ripristinare i comandi predefiniti?",
                                     u"Die Steuerung auf Standard zurücksetzen?",
                                     u"¿Restablecer los controles predeterminados?"}},
    {Names::kLevelFailure, {u"The level can’t be loaded: its data is missing or damaged.",
                            u"Impossible de charger le niveau\u202F: ses données manquent ou sont endommagées.",
                            u"Impossibile caricare il livello: i dati mancano o sono danneggiati.",
                            u"Das Level kann nicht geladen werden: Seine Daten fehlen oder sind beschädigt.",
                            u"No se puede cargar el nivel: sus datos faltan o están dañados."}},
    {Names::kBenchmarkResult, {u"Frames per second: %.1f on average, %.1f at least.",
                               u"Images par seconde\u202F: %.1f en moyenne, %.1f au minimum.",
                               u"Fotogrammi al secondo: %.1f in media, %.1f come minimo.",
                               u"Bilder pro Sekunde: %.1f im Mittel, mindestens %.1f.",
                               u"Fotogramas por segundo: %.1f de media, %.1f como mínimo."}},
    {"Answer.Yes", {u"Yes", u"Oui", u"Sì", u"Ja", u"Sí"}},
    {"Answer.No", {u"No", u"Non", u"No", u"Nein", u"No"}},
    {"Answer.Confirm", {u"OK", u"OK", u"OK", u"OK", u"Aceptar"}},

    {"Objective.New", {SMALL u"New objective", SMALL u"Nouvel objectif", SMALL u"Nuovo obiettivo", SMALL u"Neues Ziel", SMALL u"Nuevo objetivo"}},
    {"Objective.Done", {u"Objective complete", u"Objectif accompli", u"Obiettivo completato", u"Ziel erreicht",
                        u"Objetivo cumplido"}},
    {"Objective.Hint", {u"\uE841  Show the way again, hold for the map",
                        u"\uE841  Remontrer le chemin, maintenir pour la carte",
                        u"\uE841  Mostra di nuovo la via, tieni premuto per la mappa",
                        u"\uE841  Weg noch einmal zeigen, halten für die Karte",
                        u"\uE841  Mostrar de nuevo el camino, mantener para el mapa"}},
    {"Wave.Comes", {u"Wave", u"Vague", u"Ondata", u"Welle", u"Oleada"}},
    {"Wave.Enemies", {u"%d enemies left", u"Encore %d ennemis", u"Ancora %d nemici", u"Noch %d Gegner", u"Quedan %d enemigos"}},
    {"Wave.LastEnemy", {u"%d enemy left", u"Encore %d ennemi", u"Ancora %d nemico", u"Noch %d Gegner", u"Queda %d enemigo"}},
    {"Wave.IsOver", {u"The wave is over.", u"La vague est passée.", u"L’ondata è finita.", u"Die Welle ist vorbei.", u"La oleada ha terminado."}},
    {"Match.Leads", {u"takes the lead", u"prend la tête", u"passa in testa", u"geht in Führung", u"toma la delantera"}},
    {"Match.LongestShot", {u"has the longest shot", u"a le plus long tir", u"ha il tiro più lungo", u"hat den weitesten Schuss", u"tiene el tiro más largo"}},
    {"Match.FirstTeam", {u"The first team takes the lead.", u"La première équipe prend la tête.", u"La prima squadra passa in testa.", u"Das erste Team geht in Führung.", u"El primer equipo toma la delantera."}},
    {"Match.SecondTeam", {u"The second team takes the lead.", u"La deuxième équipe prend la tête.", u"La seconda squadra passa in testa.", u"Das zweite Team geht in Führung.", u"El segundo equipo toma la delantera."}},
    {"Player.Unnamed", {u"Player %d", u"Joueur %d", u"Giocatore %d", u"Spieler %d", u"Jugador %d"}},
    {"Mate.IsDown", {u"is down and needs help", u"est à terre et a besoin d’aide", u"è a terra e ha bisogno di aiuto", u"liegt am Boden und braucht Hilfe", u"ha caído y necesita ayuda"}},
    {"Mate.HasDied", {u"has died", u"est mort", u"è morto", u"ist gefallen", u"ha muerto"}},
    {"Mate.IsUp", {u"is up again", u"est de nouveau debout", u"è di nuovo in piedi", u"ist wieder auf den Beinen", u"vuelve a estar en pie"}},
    {"Part.Taken", {u"You carry the oil now.", u"Vous portez l’huile.", u"Ora porti l’olio.", u"Du trägst jetzt das Öl.", u"Ahora llevas el aceite."}},
    {"Part.Placed", {u"The oil is in its place.", u"L’huile est à sa place.", u"L’olio è al suo posto.", u"Das Öl ist an seinem Platz.", u"El aceite está en su sitio."}},
    {"Progress.Searches", {u"Searching", u"Fouille", u"Ricerca", u"Wird durchsucht", u"Registrando"}},
    {"Progress.Found", {u"Searched", u"Fouillé", u"Perquisito", u"Durchsucht", u"Registrado"}},
    {"Progress.Helps", {u"You help him up", u"Vous le relevez", u"Lo aiuti ad alzarsi", u"Du hilfst ihm auf", u"Le ayudas a levantarse"}},
    {"Progress.IsHelped", {u"Somebody helps you up", u"Quelqu’un vous relève", u"Qualcuno ti aiuta", u"Jemand hilft dir auf", u"Alguien te ayuda"}},
    {"Part.Carried", {u"Lamp oil", u"Huile de lampe", u"Olio per lampade", u"Lampenöl", u"Aceite de lámpara"}},
    {"Part.InTheWay", {u"Your hands are full.", u"Vous avez les mains pleines.", u"Hai le mani occupate.",
                       u"Du hast keine Hand frei.", u"Tienes las manos ocupadas."}},
    {"Map.Heading", {u"Objectives", u"Objectifs", u"Obiettivi", u"Ziele", u"Objetivos"}},

    {"Hint.Select", {u"Select", u"Valider", u"Seleziona", u"Auswählen", u"Elegir"}},
    {"Hint.Back", {u"Back", u"Retour", u"Indietro", u"Zurück", u"Atrás"}},
    {"Sign.Accept", {PAD_A}},
    {"Sign.Back", {PAD_B}},
};

static constexpr TextRow kPlatformTexts[] = {
    {Names::kLegalText,
     {u"This game is a work of fiction. Its people, places and events are invented, and any likeness to real ones is "
      u"chance.\n\nA few people have seizures when they see flashing lights or patterns. If you feel unwell while you "
      u"play, stop at once and see a doctor.",
      u"Ce jeu est une fiction. Ses personnages, lieux et événements sont inventés, et toute ressemblance avec la "
      u"réalité est fortuite.\n\nCertaines personnes font des crises face à des lumières ou à des motifs clignotants. "
      u"En cas de malaise, cessez aussitôt de jouer et consultez un médecin.",
      u"Questo gioco è un’opera di fantasia. Personaggi, luoghi ed eventi sono inventati e ogni somiglianza con la "
      u"realtà è casuale.\n\nAlcune persone hanno crisi davanti a luci o motivi lampeggianti. In caso di malessere, "
      u"smetti subito di giocare e consulta un medico.",
      u"Dieses Spiel ist frei erfunden. Jede Ähnlichkeit seiner Personen, Orte und Ereignisse mit wirklichen ist "
      u"Zufall.\n\nBei manchen Menschen lösen blinkende Lichter oder Muster Anfälle aus. Wenn dir beim Spielen unwohl "
      u"wird, hör sofort auf und hol ärztlichen Rat ein.",
      u"Este juego es una obra de ficción. Sus personajes, lugares y sucesos son inventados, y cualquier parecido con "
      u"la realidad es casual.\n\nAlgunas personas sufren ataques ante luces o patrones intermitentes. Si te encuentras "
      u"mal al jugar, para de inmediato y consulta a un médico."}},

    // Keys that aren't here have their English name (gui/draw2d/button_signs.cpp).
    {"KEY_MOUSE_LEFT", {u"Left mouse", u"Souris gauche", u"Mouse sinistro", u"Maus links", u"Ratón izq."}},
    {"KEY_MOUSE_RIGHT", {u"Right mouse", u"Souris droite", u"Mouse destro", u"Maus rechts", u"Ratón der."}},
    {"KEY_MOUSE_MIDDLE", {u"Middle mouse", u"Souris milieu", u"Mouse centrale", u"Maus Mitte", u"Ratón medio"}},
    {"KEY_WHEEL_UP", {u"Wheel up", u"Molette haut", u"Rotella su", u"Rad auf", u"Rueda arriba"}},
    {"KEY_WHEEL_DOWN", {u"Wheel down", u"Molette bas", u"Rotella giù", u"Rad ab", u"Rueda abajo"}},
    {"KEY_RETURN", {u"Enter", u"Entrée", u"Invio", u"Eingabe", u"Intro"}},
    {"KEY_ESCAPE", {u"Esc", u"Échap"}},
    {"KEY_SPACE", {u"Space", u"Espace", u"Spazio", u"Leertaste", u"Espacio"}},
    {"KEY_BACKSPACE", {u"Backspace", u"Retour arrière", u"Backspace", u"Rücktaste", u"Retroceso"}},
    {"KEY_SHIFT", {u"Shift", u"Maj", u"Maiusc", u"Umschalt", u"Mayús"}},
    {"KEY_LEFT_SHIFT", {u"Left Shift", u"Maj gauche", u"Maiusc sinistro", u"Umschalt links", u"Mayús izq."}},
    {"KEY_RIGHT_SHIFT", {u"Right Shift", u"Maj droite", u"Maiusc destro", u"Umschalt rechts", u"Mayús der."}},
    {"KEY_CONTROL", {u"Ctrl", u"Ctrl", u"Ctrl", u"Strg", u"Ctrl"}},
    {"KEY_LEFT_CONTROL", {u"Left Ctrl", u"Ctrl gauche", u"Ctrl sinistro", u"Strg links", u"Ctrl izq."}},
    {"KEY_RIGHT_CONTROL", {u"Right Ctrl", u"Ctrl droite", u"Ctrl destro", u"Strg rechts", u"Ctrl der."}},
    {"KEY_LEFT_ALT", {u"Left Alt", u"Alt gauche", u"Alt sinistro", u"Alt links", u"Alt izq."}},
    {"KEY_RIGHT_ALT", {u"Right Alt", u"Alt Gr", u"Alt Gr", u"Alt Gr", u"Alt Gr"}},
    {"KEY_LEFT", {u"Left", u"Gauche", u"Sinistra", u"Links", u"Izquierda"}},
    {"KEY_RIGHT", {u"Right", u"Droite", u"Destra", u"Rechts", u"Derecha"}},
    {"KEY_UP", {u"Up", u"Haut", u"Su", u"Oben", u"Arriba"}},
    {"KEY_DOWN", {u"Down", u"Bas", u"Giù", u"Unten", u"Abajo"}},
    {"KEY_PAGE_UP", {u"Page Up", u"Page préc.", u"Pag su", u"Bild auf", u"Re Pág"}},
    {"KEY_PAGE_DOWN", {u"Page Down", u"Page suiv.", u"Pag giù", u"Bild ab", u"Av Pág"}},
    {"KEY_HOME", {u"Home", u"Début", u"Home", u"Pos1", u"Inicio"}},
    {"KEY_END", {u"End", u"Fin", u"Fine", u"Ende", u"Fin"}},
    {"KEY_INSERT", {u"Insert", u"Inser", u"Ins", u"Einfg", u"Insert"}},
    {"KEY_DELETE", {u"Delete", u"Suppr", u"Canc", u"Entf", u"Supr"}},
};

// What there is to do in the levels.
static constexpr TextRow kObjectiveTexts[] = {
    {"GetIn", {u"Cross the bridge and get into the fort.", u"Traversez le pont et entrez dans le fort.",
               u"Attraversa il ponte ed entra nel forte.", u"Gehe über die Brücke in die Festung.",
               u"Cruza el puente y entra en el fuerte."}},
    {"ClearYard", {u"Clear the yard.", u"Nettoyez la cour.", u"Libera il cortile.", u"Säubere den Hof.",
                   u"Despeja el patio."}},
    {"FindOil", {u"Find lamp oil in the cellar.", u"Trouvez de l’huile de lampe dans la cave.",
                 u"Trova l’olio per lampade in cantina.", u"Suche Lampenöl im Keller.",
                 u"Busca aceite de lámpara en el sótano."}},
    {"CarryOil", {u"Carry the oil to the top of the tower.", u"Portez l’huile au sommet de la tour.",
                  u"Porta l’olio in cima alla torre.", u"Bringe das Öl auf den Turm.",
                  u"Lleva el aceite a lo alto de la torre."}},
    {"HoldLamp", {u"Keep the lamp burning until the column arrives.",
                  u"Gardez la lampe allumée jusqu’à l’arrivée de la colonne.",
                  u"Tieni accesa la lampada finché arriva la colonna.",
                  u"Halte die Lampe am Brennen, bis die Kolonne eintrifft.",
                  u"Mantén encendida la lámpara hasta que llegue la columna."}},
    {"Attack.Road", {u"They come up the road!", u"Ils arrivent par la route !", u"Arrivano dalla strada!",
                     u"Sie kommen die Straße herauf!", u"¡Vienen por el camino!"}},
    {"Attack.Tunnel", {u"That knocking is not the wind. Watch the cellar.",
                       u"Ces coups, ce n’est pas le vent. Surveillez la cave.",
                       u"Quei colpi non sono il vento. Attento alla cantina.",
                       u"Dieses Klopfen ist nicht der Wind. Achte auf den Keller.",
                       u"Esos golpes no son el viento. Vigila el sótano."}},
    {"Attack.Wall", {u"They climb the walls!", u"Ils escaladent les murs !", u"Scalano le mura!",
                     u"Sie klettern über die Mauern!", u"¡Trepan por los muros!"}},
    {"Attack.Captain", {u"Their captain leads the last attack. Hold on!",
                        u"Leur capitaine mène le dernier assaut. Tenez bon !",
                        u"Il loro capitano guida l’ultimo assalto. Resisti!",
                        u"Ihr Hauptmann führt den letzten Angriff. Halte durch!",
                        u"Su capitán dirige el último ataque. ¡Aguanta!"}},
    {"Relight", {u"The lamp is out. Light it again.", u"La lampe est éteinte. Rallumez-la.",
                 u"La lampada è spenta. Riaccendila.", u"Die Lampe ist aus. Zünde sie wieder an.",
                 u"La lámpara se ha apagado. Enciéndela de nuevo."}},
    {"LightLamp", {u"Hold \uE858 to light the lamp", u"Maintenez \uE858 pour allumer la lampe",
                   u"Tieni premuto \uE858 per accendere la lampada", u"\uE858 halten, um die Lampe anzuzünden",
                   u"Mantén \uE858 para encender la lámpara"}},
    {"TakeOil", {u"Hold \uE858 to take the oil", u"Maintenez \uE858 pour prendre l’huile",
                 u"Tieni premuto \uE858 per prendere l’olio", u"\uE858 halten, um das Öl zu nehmen",
                 u"Mantén \uE858 para coger el aceite"}},
    {"FillLamp", {u"Hold \uE858 to fill the lamp", u"Maintenez \uE858 pour remplir la lampe",
                  u"Tieni premuto \uE858 per riempire la lampada", u"\uE858 halten, um die Lampe zu füllen",
                  u"Mantén \uE858 para llenar la lámpara"}},
    {"UseHoist", {u"\uE847 Work the hoist", u"\uE847 Actionner le monte-charge", u"\uE847 Aziona il montacarichi",
                  u"\uE847 Aufzug bedienen", u"\uE847 Accionar el montacargas"}},
};
// clang-format on

/// path: of the file in "Text", without its language.
static void WriteTexts(DataSet &data, const char *path, const char *category, Span<const TextRow> rows)
{
    for (u32 column = 0; column < std::size(kLanguages); ++column)
    {
        std::vector<TextData> texts;
        for (const TextRow &row : rows)
        {
            texts.push_back({HashName(row.mKey), row.mTexts[row.mTexts[column] ? column : 0]});
        }
        const u32 language = kLanguages[column];
        char file[64];
        FormatString(file, sizeof(file), "Text\\%s_%s.asr", path, GetLanguageFileCode(language));
        WriteTextChunk(data.File(file), HashName(category), language, {texts.data(), rows.mCount});
    }
}

void AddMenuTexts(DataSet &data)
{
    WriteTexts(data, "Menu\\Menu", Names::kMenuTexts, kMenuTexts);
    WriteTexts(data, "Menu\\Platform\\Platform_Menu", Names::kPlatformTexts, kPlatformTexts);
    WriteTexts(data, "Objectives\\Objectives", Names::kObjectiveTexts, kObjectiveTexts);
}
}
