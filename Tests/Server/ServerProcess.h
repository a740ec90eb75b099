#pragma once

#include <string>
#include <vector>

/** The real server program with its own folder for what it writes. What is still running at the end is ended. */
class FServerProcess
{
public:
	/** Without a port in the arguments it listens on one of its own; a folder named there for what is saved outlives it. */
	explicit FServerProcess(const std::vector<std::string>& Arguments = {});
	~FServerProcess();
	FServerProcess(const FServerProcess&) = delete;
	FServerProcess& operator=(const FServerProcess&) = delete;

	/** Types a line. */
	void Type(const std::string& Line);
	void CloseInput();
	void Send(int Signal);

	/** Reads what the server writes until the text comes. @return false if it ends first, or takes longer than half a minute. */
	bool WaitFor(const std::string& Text);
	/** Waits for the end. @return the exit code, or minus the signal that ended it. */
	int Wait();

	const std::string& GetOutput() const { return Output; }
	const std::string& GetPort() const { return Port; }
	std::string GetLogFile() const;

	/** Joins with a client of its own process and waits until that ends. @return its exit code: 0 if it was let in. */
	int RunClient(const std::string& LoginOptions) const;

	/** An empty folder for a test, which removes it. */
	static std::string MakeFolder();
	/** A copy of the project's configuration and content, for tests that spoil them. */
	static std::string CopyProject();

private:
	bool Read();

	std::string SavedDir;
	std::string Port;
	std::string Output;
	size_t NumSeen = 0;		// of the output, by WaitFor
	int Process = 0;
	int Input = -1;
	int OutputPipe = -1;
};
