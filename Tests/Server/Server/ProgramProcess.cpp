/*
 * Starts a program as a child process, types into its input and collects what it prints. The
 * constructor forks, Read appends output to one string, WaitFor searches that string from the end
 * of its last match, and Wait reads to the end and gives the exit code. The server's part adds a
 * free port and a copy of the project.
 */
#include "ProgramProcess.h"

#include "Containers/StringConv.h"
#include "HAL/PlatformProcess.h"

#include <algorithm>
#include <csignal>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <linux/securebits.h>
#include <netinet/in.h>
#include <poll.h>
#include <sstream>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <termios.h>
#include <unistd.h>

std::string FProgramProcess::MakeFolder()
{
	static int Number = 0;
	// The process id keeps test programs apart and the counter the folders within one:
	// ServerTest-4711-1, then ServerTest-4711-2.
	const std::filesystem::path Folder = std::filesystem::temp_directory_path() / ("ServerTest-" + std::to_string(getpid()) + "-" + std::to_string(++Number));
	std::filesystem::create_directories(Folder);
	return Folder.string();
}

/** Opens a terminal that does not repeat what is typed. Gives the program's end first, like a pipe. */
static bool OpenTerminal(int (&Ends)[2])
{
	Ends[1] = posix_openpt(O_RDWR | O_NOCTTY | O_CLOEXEC);
	if (Ends[1] < 0 || grantpt(Ends[1]) != 0 || unlockpt(Ends[1]) != 0)
	{
		return false;
	}
	Ends[0] = open(ptsname(Ends[1]), O_RDWR | O_NOCTTY | O_CLOEXEC);
	termios Settings{};
	tcgetattr(Ends[0], &Settings);
	// An echo would gather at the test's end of the terminal, which is written to but not read.
	Settings.c_lflag &= ~tcflag_t(ECHO);
	return tcsetattr(Ends[0], TCSANOW, &Settings) == 0;
}

FProgramProcess::FProgramProcess(const std::string& Name, std::vector<std::string> Arguments, const FProgramSurroundings& Surroundings)
	: SavedDir(MakeFolder())
{
	// Typing to a program that has ended then fails in write, where the signal would end the
	// tests.
	std::signal(SIGPIPE, SIG_IGN);
	const std::string Program = TCHAR_TO_UTF8(FPlatformProcess::BaseDir()) + Name;
	std::vector<std::string> Words = std::move(Arguments);
	Words.insert(Words.begin(), Program);
	if (Surroundings.bHasSavedDir && std::none_of(Words.begin(), Words.end(), [](const std::string& Word) { return Word.starts_with("-saveddir="); }))
	{
		Words.push_back("-saveddir=" + SavedDir);
	}
	// Holds pointers into Words, so no word may be added after this.
	std::vector<char*> ArgV;
	for (std::string& Word : Words)
	{
		ArgV.push_back(Word.data());
	}
	ArgV.push_back(nullptr);

	int In[2], Out[2];
	const bool bHasInput = Surroundings.bHasTerminal ? OpenTerminal(In) : pipe2(In, O_CLOEXEC) == 0;
	if (!bHasInput || pipe2(Out, O_CLOEXEC) != 0)
	{
		return;
	}
	Process = fork();
	if (Process == 0)
	{
		// The copies lose the close-on-exec flag, so the program keeps these three and none of the
		// original ends.
		dup2(In[0], STDIN_FILENO);
		dup2(Out[1], STDOUT_FILENO);
		dup2(Out[1], STDERR_FILENO);
		for (const std::string& Variable : Surroundings.Environment)
		{
			// 'TZ=FAR-9:30' is set to what follows the first '='. A bare name is just removed.
			const size_t NameLength = Variable.find('=');
			unsetenv(Variable.substr(0, NameLength).c_str());
			if (NameLength != std::string::npos)
			{
				setenv(Variable.substr(0, NameLength).c_str(), Variable.c_str() + NameLength + 1, 1);
			}
		}
		if (Surroundings.bObeysRights)
		{
			// Under this flag, root gains no capabilities from the exec, so file modes bind the
			// program.
			prctl(PR_SET_SECUREBITS, SECBIT_NOROOT);
		}
		std::signal(SIGINT, SIG_DFL); // a shell's background jobs ignore it, and so would the program
		execv(Program.c_str(), ArgV.data());
		// Reached if execv fails. It skips the exit handlers copied from the test program.
		_exit(127);
	}
	close(In[0]);
	// While the parent held this end too, reading would never come to the end of the output.
	close(Out[1]);
	Input = In[1];
	OutputPipe = Out[0];
}

FProgramProcess::~FProgramProcess()
{
	// Wait sets Process to 0, and a kill of 0 would hit the test's own process group.
	if (Process > 0)
	{
		kill(Process, SIGKILL);
		waitpid(Process, nullptr, 0);
	}
	CloseInput();
	close(OutputPipe);
	std::error_code Ignored;
	std::filesystem::remove_all(SavedDir, Ignored);
}

void FProgramProcess::Type(const std::string& Line)
{
	const std::string Text = Line + "\n";
	[[maybe_unused]] const ssize_t Written = write(Input, Text.data(), Text.size());
}

void FProgramProcess::CloseInput()
{
	if (Input >= 0)
	{
		close(Input);
		Input = -1;
	}
}

void FProgramProcess::Send(int Signal) { kill(Process, Signal); }

// False means 30 seconds of silence or the end of the output. bHasClosedOutput tells which.
bool FProgramProcess::Read()
{
	pollfd Poll{ OutputPipe, POLLIN, 0 };
	if (poll(&Poll, 1, 30000) <= 0)
	{
		return false;
	}
	char Buffer[4096];
	const ssize_t NumRead = read(OutputPipe, Buffer, sizeof(Buffer));
	Output.append(Buffer, NumRead > 0 ? size_t(NumRead) : 0);
	bHasClosedOutput = NumRead <= 0;
	return NumRead > 0;
}

bool FProgramProcess::WaitFor(const std::string& Text)
{
	for (;;)
	{
		const size_t Found = Output.find(Text, NumSeen);
		if (Found != std::string::npos)
		{
			// In 'ab ab', the first search for 'ab' sets this to 2, so the next finds the one at
			// 3. A failed search leaves it alone.
			NumSeen = Found + Text.size();
			return true;
		}
		if (!Read())
		{
			return false;
		}
	}
}

int FProgramProcess::Wait()
{
	while (Read())
	{
	}
	// A program that fell silent without ending is killed, so the result is -9 and waitpid cannot
	// hang.
	if (!bHasClosedOutput)
	{
		kill(Process, SIGKILL);
	}
	int Status = 0;
	waitpid(Process, &Status, 0);
	Process = 0;
	return WIFSIGNALED(Status) ? -WTERMSIG(Status) : WEXITSTATUS(Status);
}

std::string FProgramProcess::ReadFile(const std::string& Path)
{
	std::stringstream Text;
	// A file that cannot be opened gives an empty text.
	Text << std::ifstream(Path, std::ios::binary).rdbuf();
	return Text.str();
}

// The port is added to the arguments before they are moved on to the base class.
FServerProcess::FServerProcess(std::vector<std::string> Arguments, const std::string& InPort, const FProgramSurroundings& Surroundings)
	: FProgramProcess("Server", (Arguments.push_back("-port=" + InPort), std::move(Arguments)), Surroundings)
	, Port(InPort)
{}

std::string FServerProcess::FindPort()
{
	// The system gives ports from 32768 on to whoever asks for any. Below, each test program begins at another one, so that none takes a port that the
	// server of another is about to open.
	constexpr int First = 10000, NumPrograms = 1100, NumPerProgram = 20;
	static int NumFound = 0;
	for (;;)
	{
		// Process 4711 gets 10000 + 311 * 20 = 16220 and the 19 after it, in turn. The highest
		// possible is 31999.
		const int Port = First + getpid() % NumPrograms * NumPerProgram + NumFound++ % NumPerProgram;
		const int Socket = socket(AF_INET, SOCK_DGRAM, 0);
		sockaddr_in Address{};
		Address.sin_family = AF_INET;
		Address.sin_port = htons(uint16_t(Port));
		// Binding is the trial. The socket is closed again so that the server can take the port.
		const bool bIsFree = bind(Socket, reinterpret_cast<sockaddr*>(&Address), sizeof(Address)) == 0;
		close(Socket);
		if (bIsFree)
		{
			return std::to_string(Port);
		}
	}
}

// Copies from the working directory. The caller has to remove the folder.
std::string FServerProcess::CopyProject()
{
	const std::string Folder = MakeFolder();
	for (const char* Part : { "Config", "Content" })
	{
		std::filesystem::copy(Part, Folder + "/" + Part, std::filesystem::copy_options::recursive);
	}
	return Folder;
}
