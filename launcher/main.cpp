// The launcher: a window with a picture, a choice of five languages and a button that starts the game. It shares
// nothing with the game but the language switches, and stays until the game has ended.
//
//     Launcher         shows its window
//     Launcher -play   starts the game at once
//
// "Launcher.ini" beside it may say where the game is:
//
//     InstallDir=/opt/gravecall/
//     Game=bin/Gravecall

#include <FL/Fl.H>
#include <FL/Fl_Button.H>
#include <FL/Fl_Choice.H>
#include <FL/Fl_Double_Window.H>
#include <FL/Fl_RGB_Image.H>
#include <FL/fl_ask.H>
#include <FL/fl_draw.H>
#include <FL/x.H>

#include <cerrno>
#include <clocale>
#include <csignal>
#include <cstddef>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fcntl.h>
#include <fontconfig/fontconfig.h>
#include <fstream>
#include <string>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <sys/wait.h>
#include <unistd.h>
#include <vector>

namespace
{
constexpr char kTitle[] = "GRAVECALL LAUNCHER";
constexpr int kWidth = 499;
constexpr int kHeight = 312;

struct Language
{
    const char *mName;
    const char *mSwitch;
};
constexpr Language kLanguages[] = {
    {"English", "-langint"},
    {"French", "-langfra"},
    {"Italian", "-langita"},
    {"German", "-langdeu"},
    {"Spanish", "-langesn"},
};

/// Texts in the system's language, which may differ from the game's.
struct Texts
{
    const char *mLocale;
    const char *mLaunch;
    const char *mQuit;
    const char *mIsRunning;
    const char *mFailure;
    const char *mLacksLibrary;
};
constexpr Texts kTexts[] = {
    {"en",
     "Launch GRAVECALL",
     "QUIT",
     "The game is already running.",
     "The game could not be started:",
     "Start it from a terminal to see what is missing."},
    {"de",
     "GRAVECALL starten",
     "BEENDEN",
     "Das Spiel läuft bereits.",
     "Das Spiel konnte nicht gestartet werden:",
     "Starte es in einem Terminal, um zu sehen, was fehlt."},
    {"es",
     "Iniciar GRAVECALL",
     "SALIR",
     "El juego ya está en marcha.",
     "No se ha podido iniciar el juego:",
     "Inícialo desde un terminal para ver qué falta."},
    {"fr",
     "Lancer GRAVECALL",
     "QUITTER",
     "Le jeu est déjà lancé.",
     "Impossible de lancer le jeu :",
     "Lancez-le depuis un terminal pour voir ce qui manque."},
    {"it",
     "Avvia GRAVECALL",
     "ESCI",
     "Il gioco è già in esecuzione.",
     "Impossibile avviare il gioco:",
     "Avvialo da un terminale per vedere che cosa manca."},
    {"ja",
     "GRAVECALL を起動",
     "終了",
     "ゲームはすでに起動しています。",
     "ゲームを起動できませんでした：",
     "ターミナルから起動すると、足りないものが表示されます。"},
    {"ko",
     "GRAVECALL 실행",
     "종료",
     "게임이 이미 실행 중입니다.",
     "게임을 시작할 수 없습니다:",
     "터미널에서 실행하면 무엇이 없는지 볼 수 있습니다."},
    {"pl",
     "Uruchom GRAVECALL",
     "WYJDŹ",
     "Gra jest już uruchomiona.",
     "Nie udało się uruchomić gry:",
     "Uruchom ją z terminala, aby zobaczyć, czego brakuje."},
    {"ru",
     "Запустить GRAVECALL",
     "ВЫХОД",
     "Игра уже запущена.",
     "Не удалось запустить игру:",
     "Запустите её из терминала, чтобы увидеть, чего не хватает."},
};

const Texts &FindTexts()
{
    const char *locale = "";
    for (const char *name : {"LC_ALL", "LC_MESSAGES", "LANG"})
    {
        const char *value = getenv(name);
        if (value && *value)
        {
            locale = value;
            break;
        }
    }
    for (const Texts &texts : kTexts)
    {
        if (strncmp(locale, texts.mLocale, 2) == 0)
        {
            return texts;
        }
    }
    return kTexts[0];
}

void AddLetters(FcCharSet *letters, const char *text)
{
    FcChar32 letter;
    for (int size; (size = FcUtf8ToUcs4(reinterpret_cast<const FcChar8 *>(text), &letter, int(strlen(text)))) > 0;)
    {
        FcCharSetAddChar(letters, letter);
        text += size;
    }
}

/// Chooses a font with all these letters, as FLTK doesn't take missing ones from other fonts. Returns false if
/// there is none.
bool ChooseFont(const Texts &texts)
{
    FcCharSet *letters = FcCharSetCreate();
    for (const char *text : {texts.mLaunch, texts.mQuit, texts.mIsRunning, texts.mFailure, texts.mLacksLibrary})
    {
        AddLetters(letters, text);
    }
    for (const Language &language : kLanguages)
    {
        AddLetters(letters, language.mName);
    }
    FcPattern *wanted = FcNameParse(reinterpret_cast<const FcChar8 *>("sans"));
    FcPatternAddCharSet(wanted, FC_CHARSET, letters);
    FcConfigSubstitute(nullptr, wanted, FcMatchPattern);
    FcDefaultSubstitute(wanted);
    FcResult result;
    FcPattern *font = FcFontMatch(nullptr, wanted, &result);
    FcChar8 *family = nullptr;
    FcCharSet *available = nullptr;
    const bool isComplete = font && FcPatternGetString(font, FC_FAMILY, 0, &family) == FcResultMatch &&
                            FcPatternGetCharSet(font, FC_CHARSET, 0, &available) == FcResultMatch &&
                            FcCharSetIsSubset(letters, available);
    if (isComplete)
    {
        static std::string sName; // FLTK keeps the pointer
        sName = std::string(" ") + reinterpret_cast<const char *>(family);
        Fl::set_font(FL_HELVETICA, sName.c_str());
    }
    if (font)
    {
        FcPatternDestroy(font);
    }
    FcPatternDestroy(wanted);
    FcCharSetDestroy(letters);
    return isComplete;
}

/// Returns the texts in the system's language, or in English if no font has its letters.
const Texts &GetTexts()
{
    static const Texts *sTexts = nullptr;
    if (!sTexts)
    {
        sTexts = &FindTexts();
        if (!ChooseFont(*sTexts))
        {
            sTexts = &kTexts[0];
            ChooseFont(*sTexts);
        }
        if (sTexts == &kTexts[0])
        {
            setlocale(LC_MESSAGES, "C"); // or strerror would still speak the other language
        }
    }
    return *sTexts;
}

std::string GetOwnFolder()
{
    char path[4096];
    const ssize_t length = readlink("/proc/self/exe", path, sizeof path);
    const std::string program(path, length > 0 ? size_t(length) : 0);
    return program.substr(0, program.rfind('/') + 1);
}

// Single instance

/// Binds a socket name that lives only as long as its owner. Returns -1 if another launcher has it, and brings that one
/// to the front. Sets outIsGameRunning if its game is running.
int BecomeOnlyLauncher(bool &outIsGameRunning)
{
    sockaddr_un name = {};
    name.sun_family = AF_UNIX;
    const int length = snprintf(name.sun_path + 1, sizeof name.sun_path - 1, "%s %u", kTitle, getuid());
    const auto size = socklen_t(offsetof(sockaddr_un, sun_path) + 1 + size_t(length));
    const int own = socket(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0);
    if (bind(own, reinterpret_cast<const sockaddr *>(&name), size) == 0)
    {
        return own;
    }
    outIsGameRunning = sendto(own, "", 1, 0, reinterpret_cast<const sockaddr *>(&name), size) < 0 && errno == EPIPE;
    close(own);
    return -1;
}

/// Window managers obey this message, but ignore windows that only raise themselves.
void BringForward(Fl_Window *window)
{
    XEvent event = {};
    event.xclient.type = ClientMessage;
    event.xclient.window = fl_xid(window);
    event.xclient.message_type = XInternAtom(fl_display, "_NET_ACTIVE_WINDOW", False);
    event.xclient.format = 32;
    event.xclient.data.l[0] = 2; // requested by the user
    XSendEvent(
        fl_display, DefaultRootWindow(fl_display), False, SubstructureRedirectMask | SubstructureNotifyMask, &event);
    XFlush(fl_display);
}

void HearSecondLauncher(int socket, void *window)
{
    char byte;
    while (recv(socket, &byte, 1, 0) >= 0)
    {
        BringForward(static_cast<Fl_Window *>(window));
    }
}

// The window

/// Reads "Launcher.ppm", three bytes per pixel. Without it the window is dark.
std::vector<unsigned char> ReadPicture(const std::string &folder)
{
    std::ifstream file(folder + "Launcher.ppm", std::ios::binary);
    std::string kind;
    int width = 0, height = 0, most = 0;
    file >> kind >> width >> height >> most;
    file.get();
    std::vector<unsigned char> picture(size_t(kWidth * kHeight * 3), 12);
    if (kind == "P6" && width == kWidth && height == kHeight && most == 255)
    {
        file.read(reinterpret_cast<char *>(picture.data()), std::streamsize(picture.size()));
    }
    return picture;
}

const Fl_Color kDark = fl_rgb_color(14, 16, 33);
const Fl_Color kGold = fl_rgb_color(214, 168, 98);
const Fl_Color kBrown = fl_rgb_color(84, 62, 44);
const Fl_Color kPale = fl_rgb_color(233, 226, 211);

class QJ3LauncherDlg : public Fl_Double_Window
{
public:
    QJ3LauncherDlg(const std::vector<unsigned char> &picture, const Texts &texts)
        : Fl_Double_Window(kWidth, kHeight, kTitle), mPicture(picture.data(), kWidth, kHeight),
          mLanguages(273, 185, 214, 25), mLaunch(273, 215, 214, 25, texts.mLaunch),
          mQuit(273, 245, 214, 25, texts.mQuit)
    {
        end();
        for (const Language &language : kLanguages)
        {
            mLanguages.add(language.mName);
        }
        mLanguages.value(0);
        mLanguages.textcolor(kPale);
        mLanguages.textsize(13);
        mLanguages.box(FL_BORDER_BOX);
        mLanguages.color(kDark, kBrown);
        for (Fl_Button *button : {static_cast<Fl_Button *>(&mLaunch), &mQuit})
        {
            button->box(FL_BORDER_BOX);
            button->labelsize(13);
            button->labelcolor(kPale);
            button->color(button == &mLaunch ? kBrown : kDark, kGold);
            button->callback(Choose);
        }
        mQuit.shortcut(FL_Escape);
        callback([](Fl_Widget *window, void *) { window->hide(); });
    }

    /// Returns the chosen language, or -1 if the player has quit.
    int Run()
    {
        mLaunch.take_focus();
        while (shown())
        {
            Fl::wait();
        }
        return mIsLaunched ? mLanguages.value() : -1;
    }

private:
    static void Choose(Fl_Widget *button, void *)
    {
        auto *window = static_cast<QJ3LauncherDlg *>(button->window());
        window->mIsLaunched = button == &window->mLaunch;
        window->hide();
    }

    /// Return presses the quit button if that has the focus, else the one that starts the game.
    int handle(int event) override
    {
        const bool isKey = event == FL_KEYBOARD || event == FL_SHORTCUT;
        if (isKey && (Fl::event_key() == FL_Enter || Fl::event_key() == FL_KP_Enter))
        {
            (Fl::focus() == &mQuit ? mQuit : mLaunch).do_callback();
            return 1;
        }
        return Fl_Double_Window::handle(event);
    }

    void draw() override
    {
        mPicture.draw(0, 0);
        draw_children();
    }

    Fl_RGB_Image mPicture;
    Fl_Choice mLanguages;
    Fl_Button mLaunch;
    Fl_Button mQuit;
    bool mIsLaunched = false;
};

class QJ3LauncherApp
{
public:
    QJ3LauncherApp() { ReadInstallDir(); }

    /// Returns the program's exit code once the game has ended.
    int InitInstance(int argumentCount, char **arguments);

private:
    /// Reads "Launcher.ini" if there is one.
    void ReadInstallDir();

    /// Returns the chosen language, or -1 if the player has quit.
    int ShowDialog(int onlyLauncher);

    /// Returns 0, or the system's error. Killing the launcher also ends the game.
    int StartGameProcess(int language);

    /// Waits until the game has ended. Returns null, or why it has failed: "" if the launcher has nothing to say of it.
    const char *PlayGame(int language);

    std::string mInstallDir = GetOwnFolder(); // ends with a '/'
    std::string mGame = "bin/Gravecall";
    pid_t mGameProcess = 0;
};

void QJ3LauncherApp::ReadInstallDir()
{
    std::ifstream file(GetOwnFolder() + "Launcher.ini");
    for (std::string line; std::getline(file, line);)
    {
        const size_t equals = line.find('=');
        const std::string name = line.substr(0, equals);
        const std::string value = equals == std::string::npos ? "" : line.substr(equals + 1);
        if (name == "InstallDir" && !value.empty())
        {
            mInstallDir = value.back() == '/' ? value : value + '/';
        }
        else if (name == "Game" && !value.empty())
        {
            mGame = value;
        }
    }
}

int QJ3LauncherApp::StartGameProcess(int language)
{
    const std::string path = mInstallDir + mGame;
    int failure[2];
    if (pipe2(failure, O_CLOEXEC) != 0)
    {
        return errno;
    }
    const pid_t parent = getpid();
    mGameProcess = fork();
    if (mGameProcess == 0)
    {
        prctl(PR_SET_PDEATHSIG, SIGTERM);
        if (getppid() == parent)
        {
            execl(path.c_str(), path.c_str(), kLanguages[language].mSwitch, nullptr);
        }
        const int error = errno;
        _exit(write(failure[1], &error, sizeof error) == sizeof error);
    }
    int error = mGameProcess < 0 ? errno : 0;
    close(failure[1]);
    if (mGameProcess > 0 && read(failure[0], &error, sizeof error) == sizeof error)
    {
        waitpid(mGameProcess, nullptr, 0);
    }
    close(failure[0]);
    return error;
}

const char *QJ3LauncherApp::PlayGame(int language)
{
    const int error = StartGameProcess(language);
    if (error != 0)
    {
        printf("Error Code %x\n", error);
        fflush(stdout);
        return strerror(error);
    }
    constexpr int kLacksLibrary = 127; // exit code of a program whose libraries can't be loaded
    int status = 0;
    while (waitpid(mGameProcess, &status, 0) < 0 && errno == EINTR)
    {
    }
    const int code = WIFEXITED(status) ? WEXITSTATUS(status) : 1; // else it has crashed
    return code == 0 ? nullptr : code == kLacksLibrary ? GetTexts().mLacksLibrary : "";
}

int QJ3LauncherApp::ShowDialog(int onlyLauncher)
{
    Fl::scheme("gtk+");
    Fl::background(14, 16, 33);
    Fl::foreground(233, 226, 211);
    Fl::background2(24, 26, 48);
    const std::vector<unsigned char> picture = ReadPicture(mInstallDir);
    QJ3LauncherDlg dialog(picture, GetTexts());
    dialog.show();
    Fl::add_fd(onlyLauncher, FL_READ, HearSecondLauncher, &dialog);
    const int language = dialog.Run();
    Fl::remove_fd(onlyLauncher);
    return language;
}

int QJ3LauncherApp::InitInstance(int argumentCount, char **arguments)
{
    setlocale(LC_ALL, ""); // for strerror
    fl_close = "OK";       // the same in all languages
    bool isGameRunning = false;
    const int onlyLauncher = BecomeOnlyLauncher(isGameRunning);
    if (onlyLauncher < 0)
    {
        if (isGameRunning)
        {
            fl_message_title(kTitle);
            fl_alert("%s", GetTexts().mIsRunning);
        }
        return 0;
    }
    for (int i = 0; i < argumentCount; ++i)
    {
        if (strcmp(arguments[i], "-play") == 0)
        {
            shutdown(onlyLauncher, SHUT_RD);
            return PlayGame(0) ? 1 : 0;
        }
    }
    const int language = ShowDialog(onlyLauncher);
    shutdown(onlyLauncher, SHUT_RD);
    Fl::flush(); // closes the window before the game appears
    const char *reason = language >= 0 ? PlayGame(language) : nullptr;
    if (reason && *reason)
    {
        fl_message_title(kTitle);
        fl_alert("%s\n%s%s\n\n%s", GetTexts().mFailure, mInstallDir.c_str(), mGame.c_str(), reason);
    }
    return reason ? 1 : 0;
}
}

int main(int argumentCount, char **arguments)
{
    return QJ3LauncherApp().InitInstance(argumentCount, arguments);
}
