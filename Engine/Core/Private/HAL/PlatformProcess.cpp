/*
 * Answers questions about the running process, its user and its machine through Linux calls and
 * the /proc and /etc files. Most text answers are worked out on the first call and kept in
 * function-local statics, so the returned pointers stay valid afterwards, but later changes to the
 * environment are not noticed. The folder functions build on each other: the executable path gives
 * the base folder, and the home folder gives the documents and settings folders, with the
 * temporary folder as a fallback for documents. Exit requests either end the process at once or
 * record a status and ask the engine to stop.
 */
#include "HAL/PlatformProcess.h"

#include "Containers/StringConv.h"
#include "CoreGlobals.h"
#include "HAL/ExitStatus.h"
#include "HAL/PlatformMisc.h"
#include "Misc/CommandLine.h"
#include "Misc/Parse.h"
#include "Misc/Paths.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <dlfcn.h>
#include <filesystem>
#include <ifaddrs.h>
#include <net/if.h>
#include <netpacket/packet.h>
#include <pwd.h>
#include <sched.h>
#include <sys/utsname.h>
#include <thread>
#include <unistd.h>

void FPlatformProcess::Sleep(float Seconds)
{
	// Zero and negative times still give up the rest of the time slice, so a loop that calls
	// Sleep(0) lets other threads run.
	if (Seconds > 0.f)
	{
		std::this_thread::sleep_for(std::chrono::duration<double>(Seconds));
	}
	else
	{
		YieldThread();
	}
}

void FPlatformProcess::YieldThread() { sched_yield(); }

uint32 FPlatformProcess::GetCurrentProcessId() { return uint32(getpid()); }

const TCHAR* FPlatformProcess::ComputerName()
{
	static const FString Name = []
	{
		char Text[256] = {};
		// The last byte is held back because a name that is cut short may come without a
		// terminator; the zeroed buffer then supplies it.
		gethostname(Text, sizeof(Text) - 1);
		return FString(FUTF8ToTCHAR(Text).Get());
	}();
	return *Name;
}

const TCHAR* FPlatformProcess::UserName(bool bOnlyAlphaNumeric)
{
	static const FString Name = []
	{
		const passwd* User = getpwuid(geteuid());
		// An account without an entry in the user database, as is common in containers, gets a
		// name made from its number, such as "user1000".
		return User && User->pw_name ? FString(FUTF8ToTCHAR(User->pw_name).Get()) : FString::Printf(TEXT("user%u"), uint32(geteuid()));
	}();
	// Built from Name, which is therefore initialised first. "build-agent_7" becomes
	// "buildagent7"; a name without letters or digits becomes empty.
	static const FString PlainName = []
	{
		FString Plain;
		for (const TCHAR Char : Name)
		{
			if (FChar::IsAlnum(Char))
			{
				Plain += Char;
			}
		}
		return Plain;
	}();
	return bOnlyAlphaNumeric ? *PlainName : *Name;
}

const TCHAR* FPlatformProcess::ExecutablePath()
{
	static const FString Path = []
	{
		char Text[4096] = {};
		// readlink writes no terminator, so the zeroed buffer and the byte held back provide it.
		// On failure the path is empty, and the name and folder functions start from that empty
		// text.
		const ssize_t Length = readlink("/proc/self/exe", Text, sizeof(Text) - 1);
		return Length > 0 ? FString(FUTF8ToTCHAR(Text).Get()) : FString();
	}();
	return *Path;
}

const TCHAR* FPlatformProcess::ExecutableName(bool bRemoveExtension)
{
	static const FString Name = FPaths::GetCleanFilename(ExecutablePath());
	static const FString BaseName = FPaths::GetBaseFilename(ExecutablePath());
	return bRemoveExtension ? *BaseName : *Name;
}

const TCHAR* FPlatformProcess::BaseDir()
{
	static const FString Directory = FPaths::GetPath(ExecutablePath()) + TEXT("/");
	return *Directory;
}

/** Returns whether this process can write files in the folder, or make it first. */
static bool CanWriteIn(const FString& Directory)
{
	std::error_code Error;
	std::filesystem::path Existing = std::string(FTCHARToUTF8(*Directory).Get());
	// Climbs to the nearest folder that exists, since that is where missing ones would be made:
	// for "/home/build/a/b" with only "/home/build" present, the test is made on "/home/build".
	// The check for a relative part ends the loop at "/", which is its own parent. The error code
	// keeps the file system calls from throwing.
	while (!std::filesystem::exists(Existing, Error) && Existing.has_relative_path())
	{
		Existing = Existing.parent_path();
	}
	return std::filesystem::is_directory(Existing, Error) && access(Existing.c_str(), W_OK) == 0;
}

/** Returns the home folder of the user, with a slash at its end; empty if there is none that can be written. */
static FString FindHomeDir()
{
	FString Home = FPlatformMisc::GetEnvironmentVariable(TEXT("HOME"));
	// The user database is asked only if HOME is unset or empty. A HOME that cannot be written is
	// not replaced by the folder from the database; the result is then empty.
	if (Home.IsEmpty())
	{
		const passwd* const User = getpwuid(geteuid());
		Home = User && User->pw_dir ? FString(FUTF8ToTCHAR(User->pw_dir).Get()) : FString();
	}
	return !Home.IsEmpty() && CanWriteIn(Home) ? Home + TEXT("/") : FString();
}

const TCHAR* FPlatformProcess::UserDir()
{
	static const FString Directory = []
	{
		const FString Home = FindHomeDir();
		// Gives "/home/build/Documents/" for a usable home, or "/tmp/Documents/" without one when
		// TMPDIR is unset. The folder is only named here, not made.
		return (Home.IsEmpty() ? FString(UserTempDir()) : Home) + TEXT("Documents/");
	}();
	return *Directory;
}

const TCHAR* FPlatformProcess::UserSettingsDir()
{
	static const FString Directory = []
	{
		const FString Config = FPlatformMisc::GetEnvironmentVariable(TEXT("XDG_CONFIG_HOME"));
		const FString Home = FindHomeDir();
		// XDG_CONFIG_HOME wins and is taken without a write test. Otherwise the settings go below
		// the home folder, and without one the result is empty, so callers must handle an empty
		// path.
		return !Config.IsEmpty() ? Config + TEXT("/") : Home.IsEmpty() ? FString() : Home + TEXT(".config/");
	}();
	return *Directory;
}

const TCHAR* FPlatformProcess::UserTempDir()
{
	static const FString Directory = []
	{
		const FString Temp = FPlatformMisc::GetEnvironmentVariable(TEXT("TMPDIR"));
		return Temp.IsEmpty() ? FString(TEXT("/tmp/")) : Temp + TEXT("/");
	}();
	return *Directory;
}

void* FPlatformProcess::GetDllHandle(const TCHAR* Filename)
{
	// RTLD_NOW resolves the symbols during loading, so a missing one fails here and not at a later
	// call. RTLD_LOCAL keeps the library's symbols from serving libraries that are loaded later.
	void* Handle = dlopen(FTCHARToUTF8(Filename).Get(), RTLD_NOW | RTLD_LOCAL);
	if (!Handle)
	{
		// dlerror clears its message when read, so it is called once and the result kept. It may
		// also return null.
		const char* Reason = dlerror();
		UE_LOG(LogCore, Warning, TEXT("The library %s cannot be loaded: %s"), Filename, *FString(FUTF8ToTCHAR(Reason ? Reason : "no reason given").Get()));
	}
	return Handle;
}

void FPlatformProcess::FreeDllHandle(void* DllHandle)
{
	if (DllHandle)
	{
		dlclose(DllHandle);
	}
}

// Looks for the library among the files mapped into this process, without loading it or changing
// its reference count. Filename may be a bare name or the end of a path.
bool FPlatformProcess::IsLibraryMapped(const TCHAR* Filename)
{
	const FTCHARToUTF8 Name(Filename);
	bool bFound = false;
	if (std::FILE* Maps = std::fopen("/proc/self/maps", "r"))
	{
		char* Line = nullptr;
		size_t Size = 0;
		while (!bFound && getline(&Line, &Size, Maps) > 0)
		{
			// getline keeps the line break, which would make the comparison with the end of the
			// path fail.
			Line[std::strcspn(Line, "\n")] = 0;
			// The columns before the path hold no slash, so the first one starts the path.
			// Anonymous mappings have none and are passed over.
			const char* Path = std::strchr(Line, '/');
			const size_t Length = std::strlen(Name.Get());
			const size_t PathLength = Path ? std::strlen(Path) : 0;
			// The name must match the end of the path from a folder boundary: "libfoo.so" matches
			// "/usr/lib/libfoo.so" but not "/usr/lib/mylibfoo.so". The length tests come first, so
			// that no index falls before the start of the path. An empty name matches nothing.
			bFound = Length > 0 && PathLength >= Length && std::strcmp(Path + PathLength - Length, Name.Get()) == 0
				&& (PathLength == Length || Name.Get()[0] == '/' || Path[PathLength - Length - 1] == '/');
		}
		// getline allocates and grows this buffer itself, so it must be released with free, even
		// if no line was read.
		std::free(Line);
		std::fclose(Maps);
	}
	return bFound;
}

static uint8 GRequestedExitStatus = 0;

uint8 GetRequestedExitStatus() { return GRequestedExitStatus; }

void FPlatformMisc::RequestExit(bool bForce) { RequestExitWithStatus(bForce, 0); }

void FPlatformMisc::RequestExitWithStatus(bool bForce, uint8 ReturnCode)
{
	if (bForce)
	{
		// _Exit skips static destructors and exit handlers, so the log has to be written out
		// before it.
		GLog->Flush();
		std::_Exit(ReturnCode);
	}
	// The first status other than 0 is kept: requests with 0, 3 and 5 leave 3, so a later ordinary
	// exit cannot hide a failure.
	if (GRequestedExitStatus == 0)
	{
		GRequestedExitStatus = ReturnCode;
	}
	RequestEngineExit(TEXT("RequestExit"));
}

namespace
{
	FString& TargetName()
	{
		static FString& Name = *new FString(); // never destroyed, because static objects set and read it
		return Name;
	}
}

const TCHAR* FPlatformMisc::GetUBTTargetName() { return *TargetName(); }

void FPlatformMisc::SetUBTTargetName(const TCHAR* InTargetName) { TargetName() = InTargetName; }

FString FPlatformMisc::GetEnvironmentVariable(const TCHAR* VariableName)
{
	const char* Value = std::getenv(FTCHARToUTF8(VariableName).Get());
	return Value ? FString(FUTF8ToTCHAR(Value).Get()) : FString();
}

void FPlatformMisc::SetEnvironmentVar(const TCHAR* VariableName, const TCHAR* Value)
{
	// A null or empty value removes the variable, so a set but empty variable cannot be made here.
	if (Value && *Value)
	{
		setenv(FTCHARToUTF8(VariableName).Get(), FTCHARToUTF8(Value).Get(), 1);
	}
	else
	{
		unsetenv(FTCHARToUTF8(VariableName).Get());
	}
}

namespace
{
	/** Returns the value of the first processor in /proc/cpuinfo, or that of a line "KEY=value" in another file. */
	FString ReadSystemValue(const char* Filename, const char* Key, char Separator)
	{
		FString Value;
		if (std::FILE* File = std::fopen(Filename, "r"))
		{
			char Line[1024];
			while (Value.IsEmpty() && std::fgets(Line, sizeof(Line), File))
			{
				char* Text = std::strchr(Line, Separator);
				// Only the start of the line is compared, because /proc/cpuinfo pads its keys with
				// tabs before the colon. Trimming then removes the blanks and the line break from
				// the value.
				if (Text && std::strncmp(Line, Key, std::strlen(Key)) == 0)
				{
					Value = FString(FUTF8ToTCHAR(Text + 1).Get()).TrimStartAndEnd().TrimQuotes();
				}
			}
			std::fclose(File);
		}
		return Value;
	}
}

FString FPlatformMisc::GetCPUBrand() { return ReadSystemValue("/proc/cpuinfo", "model name", ':'); }

TArray<uint8> FPlatformMisc::GetMacAddress()
{
	TArray<uint8> Address;
	ifaddrs* Interfaces = nullptr;
	if (getifaddrs(&Interfaces) != 0)
	{
		return Address;
	}
	// Takes the first packet interface that is not loopback and has a hardware address. One with a
	// length of 0 leaves the array empty, so the search goes on. The result is empty if there is
	// none.
	for (const ifaddrs* Each = Interfaces; Each && Address.IsEmpty(); Each = Each->ifa_next)
	{
		if (Each->ifa_addr && Each->ifa_addr->sa_family == AF_PACKET && !(Each->ifa_flags & IFF_LOOPBACK))
		{
			const sockaddr_ll& Card = reinterpret_cast<const sockaddr_ll&>(*Each->ifa_addr);
			Address.Append(Card.sll_addr, Card.sll_halen);
		}
	}
	freeifaddrs(Interfaces);
	return Address;
}

FString FPlatformMisc::GetLoginId()
{
	// Read on each call, before the cached id, so an id on the command line takes precedence even
	// after the other has been made.
	if (FString Chosen; FParse::Value(FCommandLine::Get(), TEXT("-LoginId="), Chosen))
	{
		return Chosen;
	}
	// The id combines the user with the machine's own id, which a container may lack.
	static const FString Id = []
	{
		char Machine[64] = {};
		if (std::FILE* File = std::fopen("/etc/machine-id", "r"))
		{
			// The width of 63 leaves room for the terminator in the 64 bytes, and the set of hex
			// digits stops at the line break. If nothing matches, the computer name takes the
			// place of the machine id.
			const bool bHasId = std::fscanf(File, "%63[0-9a-fA-F]", Machine) == 1;
			std::fclose(File);
			if (bHasId)
			{
				return FString::Printf(TEXT("%s-%u"), *FString(Machine), uint32(geteuid()));
			}
		}
		return FString::Printf(TEXT("%s-%u"), FPlatformProcess::ComputerName(), uint32(geteuid()));
	}();
	return Id;
}
