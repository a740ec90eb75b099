#pragma once

#include <string>
#include <vector>

/** What a program finds when it starts. */
struct FProgramSurroundings
{
	/** Whether its input is a terminal, at which somebody may answer. */
	bool bHasTerminal = false;
	/** Whether it gets a folder of its own if its arguments name none. */
	bool bHasSavedDir = true;
	/** Whether it may write to a folder only if the folder's rights say so. They do not bind the administrator of a machine, who may run the tests. */
	bool bObeysRights = false;
	/** Environment variables, such as "HOME=/home/ada". A name alone is a variable that is missing. */
	std::vector<std::string> Environment;
};

/**
 * One of the project's programs, with its own folder for what it saves; one named in the arguments outlives it. What is still
 * running at the end is ended.
 */
class FProgramProcess
{
public:
	~FProgramProcess();
	FProgramProcess(const FProgramProcess&) = delete;
	FProgramProcess& operator=(const FProgramProcess&) = delete;

	/** Types a line. */
	void Type(const std::string& Line);
	void CloseInput();
	void Send(int Signal);

	/** Reads what the program writes until the text comes. @return false if it ends first, or takes longer than half a minute. */
	bool WaitFor(const std::string& Text);
	/** Waits for the end, and ends a program that says nothing for half a minute. @return the exit code, or minus the signal that ended it. */
	int Wait();

	const std::string& GetOutput() const { return Output; }
	std::string GetLogFile() const { return ReadFile(SavedDir + "/Logs/Tessellaris.log"); }

	static std::string ReadFile(const std::string& Path);
	/** An empty folder for a test, which removes it. */
	static std::string MakeFolder();

protected:
	FProgramProcess(const std::string& Name, std::vector<std::string> Arguments, const FProgramSurroundings& Surroundings = {});

private:
	bool Read();

	std::string SavedDir;
	std::string Output;
	bool bHasClosedOutput = false;
	size_t NumSeen = 0; // of the output, by WaitFor
	int Process = 0;
	int Input = -1;
	int OutputPipe = -1;
};

/** What a server tells when it has opened its usual map. */
inline constexpr const char* Ready = "/Game/Maps/Start is open";

class FServerProcess : public FProgramProcess
{
public:
	/** Without a port it listens on one that nobody uses. */
	explicit FServerProcess(std::vector<std::string> Arguments = {}, const std::string& InPort = FindPort(), const FProgramSurroundings& Surroundings = {});

	const std::string& GetPort() const { return Port; }
	static std::string FindPort();

	/** A copy of the project's configuration and content, for tests that spoil them. */
	static std::string CopyProject();

private:
	std::string Port;
};

/** A player who joins a server, mostly on this machine. */
class FClientProcess : public FProgramProcess
{
public:
	explicit FClientProcess(const std::vector<std::string>& Arguments)
		: FProgramProcess("Client", Arguments)
	{}

	FClientProcess(const FServerProcess& Server, const std::string& LoginOptions)
		: FProgramProcess("Client", { "127.0.0.1:" + Server.GetPort() + LoginOptions })
	{}

	/** This one plays its lines of a command file, and then ends. */
	FClientProcess(const FServerProcess& Server, const std::string& LoginOptions, const std::string& CommandFile)
		: FProgramProcess("Client", { "127.0.0.1:" + Server.GetPort() + LoginOptions, "-play=" + CommandFile })
	{}
};
