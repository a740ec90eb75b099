#include "Misc/OutputDevice.h"

#include "Containers/StringConv.h"
#include "CoreGlobals.h"
#include "HAL/FileManager.h"
#include "Internationalization/Text.h"
#include "Math/UnrealMathUtility.h"
#include "Misc/DateTime.h"
#include "Misc/OutputDeviceFile.h"
#include "Misc/OutputDeviceHelper.h"
#include "Misc/OutputDeviceRedirector.h"
#include "Misc/Paths.h"
#include "Misc/ScopeLock.h"

#include <atomic>
#include <cerrno>
#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

void FOutputDevice::Log(const FText& T) { Log(T.ToString()); }

FString FOutputDeviceHelper::FormatLogLine(ELogVerbosity::Type Verbosity, const FName& Category, const TCHAR* Message, bool bWithTime)
{
	FString Line;
	if (bWithTime)
	{
		Line = FDateTime::Now().ToString(TEXT("[%Y.%m.%d-%H.%M.%S:%s]"));
		Line.Appendf(TEXT("[%3llu]"), std::atomic_ref(GFrameCounter).load(std::memory_order_relaxed) % 1000);
	}
	if (!Category.IsNone())
	{
		Line += Category.ToString();
		Line += TEXT(": ");
	}
	if (Verbosity != ELogVerbosity::Log && Verbosity != ELogVerbosity::NoLogging)
	{
		Line += ToString(Verbosity);
		Line += TEXT(": ");
	}
	// The lines after the first are indented, so that none of them looks like a log line of its own.
	return Line + MakePrintable(Message, TEXT("\n    "));
}

FString FOutputDeviceHelper::MakePrintable(const TCHAR* Text, const TCHAR* LineFeed)
{
	FString Printable;
	for (const TCHAR* Char = Text; *Char; ++Char)
	{
		const bool bIsControl = *Char < 0x20 || (*Char >= 0x7f && *Char <= 0x9f);
		// These are the separators of lines and paragraphs, and characters that change the direction of the text behind them.
		const bool bMovesText = (*Char >= 0x2028 && *Char <= 0x202e) || (*Char >= 0x2066 && *Char <= 0x2069);
		if ((!bIsControl && !bMovesText) || *Char == TEXT('\t'))
		{
			Printable.AppendChar(*Char);
		}
		else if (*Char == TEXT('\n'))
		{
			Printable += LineFeed;
		}
		else
		{
			Printable.Appendf(TEXT("\\x%02x"), uint32(*Char));
		}
	}
	return Printable;
}

namespace
{
	// It is never destroyed, because even the last static object may still log something.
	struct FDevices
	{
		FCriticalSection Lock;
		TArray<FOutputDevice*> All;

		static FDevices& Get()
		{
			static FDevices& Devices = *new FDevices();
			return Devices;
		}
	};

	void PrintLine(std::FILE* File, const FString& Line)
	{
		const FTCHARToUTF8 Text(*Line, Line.Len());
		std::fwrite(Text.Get(), 1, SIZE_T(Text.Length()), File);
		std::fputc('\n', File);
	}
}

FOutputDeviceRedirector* FOutputDeviceRedirector::Get()
{
	static FOutputDeviceRedirector& Redirector = *new FOutputDeviceRedirector();
	return &Redirector;
}

void FOutputDeviceRedirector::AddOutputDevice(FOutputDevice* OutputDevice)
{
	FDevices& Devices = FDevices::Get();
	FScopeLock Guard(&Devices.Lock);
	if (OutputDevice)
	{
		Devices.All.AddUnique(OutputDevice);
	}
}

void FOutputDeviceRedirector::RemoveOutputDevice(FOutputDevice* OutputDevice)
{
	FDevices& Devices = FDevices::Get();
	FScopeLock Guard(&Devices.Lock);
	Devices.All.Remove(OutputDevice);
}

void FOutputDeviceRedirector::Serialize(const TCHAR* V, ELogVerbosity::Type Verbosity, const FName& Category)
{
	FDevices& Devices = FDevices::Get();
	FScopeLock Guard(&Devices.Lock);
	if (Devices.All.Num() == 0 && Verbosity <= ELogVerbosity::Warning && Verbosity != ELogVerbosity::NoLogging)
	{
		// The host program has not added its devices yet, or it has none.
		PrintLine(stderr, FOutputDeviceHelper::FormatLogLine(Verbosity, Category, V));
	}
	for (int32 Index = 0; Index < Devices.All.Num(); ++Index) // a device may remove itself while it is called
	{
		Devices.All[Index]->Serialize(V, Verbosity, Category);
	}
}

void FOutputDeviceRedirector::Flush()
{
	FDevices& Devices = FDevices::Get();
	FScopeLock Guard(&Devices.Lock);
	for (FOutputDevice* Device : Devices.All)
	{
		Device->Flush();
	}
}

void FOutputDeviceRedirector::TearDown()
{
	FDevices& Devices = FDevices::Get();
	FScopeLock Guard(&Devices.Lock);
	const TArray<FOutputDevice*> All = MoveTemp(Devices.All);
	Devices.All.Empty();
	for (FOutputDevice* Device : All)
	{
		Device->Flush();
		Device->TearDown();
	}
}

/** Returns whether a process has the file open as its log. The system forgets that as soon as the process ends. */
static bool IsLogInUse(const FString& Filename)
{
	const int Descriptor = open(FTCHARToUTF8(*Filename).Get(), O_RDONLY | O_CLOEXEC);
	const bool bIsInUse = Descriptor >= 0 && flock(Descriptor, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK;
	if (Descriptor >= 0)
	{
		close(Descriptor);
	}
	return bIsInUse;
}

FOutputDeviceFile::FOutputDeviceFile(const TCHAR* InFilename, bool bDisableBackup)
	: WantedFilename(InFilename)
	, bMakesBackup(!bDisableBackup)
{
	Open();
}

void FOutputDeviceFile::Open()
{
	IFileManager& Files = IFileManager::Get();
	Filename = WantedFilename;
	Files.MakeDirectory(*FPaths::GetPath(Filename), true);
	const FString Extension = FPaths::GetExtension(Filename, true);
	for (int32 Number = 2; IsLogInUse(Filename); ++Number)
	{
		Filename = FString::Printf(TEXT("%s_%d%s"), *FPaths::GetBaseFilename(WantedFilename, false), Number, *Extension);
	}
	if (bMakesBackup && Files.FileSize(*Filename) > 0)
	{
		const FTimespan ToLocalTime = FTimespan::FromMinutes(FMath::RoundToDouble((FDateTime::Now() - FDateTime::UtcNow()).GetTotalMinutes()));
		const FDateTime LastChange = Files.GetTimeStamp(*Filename) + ToLocalTime;
		const FString Backup = FPaths::GetBaseFilename(Filename, false) + LastChange.ToString(TEXT("-backup-%Y.%m.%d-%H.%M.%S")) + Extension;
		Files.Move(*Backup, *Filename, true, false, false, true); // It is silent, because Flush tries again each time.
	}
	File = std::fopen(FTCHARToUTF8(*Filename).Get(), "wbe");
	if (File)
	{
		flock(fileno(File), LOCK_EX | LOCK_NB);
	}
}

FOutputDeviceFile::~FOutputDeviceFile()
{
	GLog->RemoveOutputDevice(this);
	FOutputDeviceFile::TearDown();
}

void FOutputDeviceFile::Serialize(const TCHAR* V, ELogVerbosity::Type Verbosity, const FName& Category)
{
	if (File)
	{
		if (std::ferror(File))
		{
			// What could not be written is lost, and the last line may have been cut.
			std::clearerr(File);
			std::fputc('\n', File);
			PrintLine(File, FOutputDeviceHelper::FormatLogLine(ELogVerbosity::Warning, NAME_None, TEXT("Lines are missing here; was the disk full?"), true));
		}
		PrintLine(File, FOutputDeviceHelper::FormatLogLine(Verbosity, Category, V, true));
		if (Verbosity <= ELogVerbosity::Warning)
		{
			std::fflush(File); // errors must be on the disk if the process crashes next
		}
	}
}

void FOutputDeviceFile::Flush()
{
	if (File)
	{
		std::fflush(File);
	}
	else
	{
		Open();
	}
}

void FOutputDeviceFile::TearDown()
{
	if (File)
	{
		std::fclose(File);
		File = nullptr;
	}
}
