/*
 * Checks how debug settings survive on disk, down to the bytes of the file. Each new
 * UDebugSettings reads the file, and each setter writes it at once, so a second object stands for
 * the next start of the program. The tests compare good files, cut files and damaged files, and
 * end with the store that the whole process shares.
 */
#include "Debug/KRDebugSettings.h"
#include "HAL/FileManager.h"
#include "LogLines.h"
#include "Misc/FileHelper.h"
#include "Misc/Paths.h"
#include "UObject/StrongObjectPtr.h"

#include <gtest/gtest.h>

namespace
{
	class DebugSettings : public testing::Test
	{
	public:
		DebugSettings()
			: Path(FPaths::ProjectSavedDir() / TEXT("DebugUI/Settings.data"))
		{
			// Every test starts without a file; a missing one is no error here.
			IFileManager::Get().Delete(*Path, false, true, true);
		}

		void Write(const TArray<uint8>& Bytes) const { EXPECT_TRUE(FFileHelper::SaveArrayToFile(Bytes, *Path)); }
		// The ending reaches files beside the original, such as the ".damaged" copy.
		TArray<uint8> Read(const TCHAR* Ending = TEXT("")) const
		{
			TArray<uint8> Bytes;
			EXPECT_TRUE(FFileHelper::LoadFileToArray(Bytes, *(Path + Ending)));
			return Bytes;
		}

		/** What the next start of the program makes of the file. */
		static TStrongObjectPtr<UDebugSettings> Start() { return TStrongObjectPtr<UDebugSettings>(NewObject<UDebugSettings>()); }

		const FString Path;
	};
}

TEST_F(DebugSettings, AFileHasTheFloatsFirstAndOutlivesTheProgram)
{
	{
		const TStrongObjectPtr<UDebugSettings> Settings = Start();
		Settings->SetBool(TEXT("Grid"), true);
		Settings->SetFloat(TEXT("Zoom"), 1.f);
		Settings->SetInt(TEXT("Grid"), -2);
		Settings->SetString(TEXT("Ada"), TEXT("\u00e4"));
	}
	// Each block is a count, then for each entry the length of the name with its zero, the name
	// and the value. Zoom has length 5, and 1.0 is 0x3f800000 with the low byte first. A bool
	// takes four bytes and an int eight. A negative length means two bytes per character: -2 is
	// one letter and the zero.
	const TArray<uint8> Expected = {
		1, 0, 0, 0, 5, 0, 0, 0, 'Z', 'o', 'o', 'm', 0, 0, 0, 0x80, 0x3f, // floats
		1, 0, 0, 0, 5, 0, 0, 0, 'G', 'r', 'i', 'd', 0, 1, 0, 0, 0, // bools
		1, 0, 0, 0, 5, 0, 0, 0, 'G', 'r', 'i', 'd', 0, 0xfe, 0xff, 0xff, 0xff, 0xff, 0xff, 0xff, 0xff, // ints
		1, 0, 0, 0, 4, 0, 0, 0, 'A', 'd', 'a', 0, 0xfe, 0xff, 0xff, 0xff, 0xe4, 0, 0, 0, // strings
	};
	EXPECT_EQ(Read(), Expected);

	const TStrongObjectPtr<UDebugSettings> Later = Start();
	EXPECT_TRUE(Later->GetBool(TEXT("grid"), false));
	EXPECT_EQ(Later->GetInt(TEXT("Grid"), 0), -2);
	EXPECT_EQ(Later->GetFloat(TEXT("Zoom"), 0.f), 1.f);
	EXPECT_EQ(Later->GetString(TEXT("Ada"), FString()), TEXT("\u00e4"));
	EXPECT_EQ(Later->GetFloat(TEXT("Grid"), 7.f), 7.f) << "The types are independent.";

	// Removes the name from all types at once, but only in memory; Shutdown writes the file.
	Later->Remove(TEXT("Grid"));
	EXPECT_FALSE(Later->GetBool(TEXT("Grid"), false));
	EXPECT_EQ(Later->GetInt(TEXT("Grid"), 3), 3);
	EXPECT_TRUE(Start()->GetBool(TEXT("Grid"), false)) << "The file keeps a removed setting until the next write.";
	Later->Shutdown();
	EXPECT_FALSE(Start()->GetBool(TEXT("Grid"), false));
}

TEST_F(DebugSettings, EveryCutOfAFileGivesAnEmptyStoreAndOneWarning)
{
	{
		const TStrongObjectPtr<UDebugSettings> Settings = Start();
		Settings->SetFloat(TEXT("Zoom"), 2.5f);
		Settings->SetBool(TEXT("Grid"), true);
		Settings->SetInt(TEXT("Seed"), 9);
		Settings->SetString(TEXT("Name"), TEXT("Ada"));
	}
	const TArray<uint8> Whole = Read();
	// The whole file has 76 bytes. A cut at 17 still holds all of Zoom, yet the value must be
	// dropped because the later blocks are missing.
	for (int32 Length = 0; Length < Whole.Num(); ++Length)
	{
		Write(TArray<uint8>(Whole.GetData(), Length));
		const FLogLines Log(TEXT("LogDebugSettings"));
		EXPECT_EQ(Start()->GetFloat(TEXT("Zoom"), 0.f), 0.f) << Length;
		EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Warning), 1) << Length;
	}

	// A count and a length that promise gigabytes, and a bool that is none.
	const TArray<uint8> Damaged[] = {
		{ 0xff, 0xff, 0xff, 0x7f, 1, 0, 0, 0, 0, 0, 0, 0, 0 },
		{ 1, 0, 0, 0, 0, 0, 0, 0x80, 0, 0, 0, 0, 0 },
		{ 0, 0, 0, 0, 1, 0, 0, 0, 2, 0, 0, 0, 'A', 0, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0 },
	};
	for (const TArray<uint8>& Bytes : Damaged)
	{
		Write(Bytes);
		const FLogLines Log(TEXT("LogDebugSettings"));
		// Writing replaces the file, so the unreadable bytes must have been put aside before.
		Start()->SetBool(TEXT("A"), true);
		EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Warning), 1);
		EXPECT_EQ(Read(TEXT(".damaged")), Bytes) << "A write must not destroy what somebody may still repair.";
	}
}

TEST_F(DebugSettings, BlueprintsUseTheStoreOfTheProcess)
{
	// Needs more than 32 bits, so a narrower type anywhere on the way would lose the value.
	UBPFLDebugSettings::SetDebugInt(TEXT("BlueprintInt"), 1ll << 40);
	UBPFLDebugSettings::SetDebugString(TEXT("BlueprintText"), TEXT("x"));
	EXPECT_EQ(UBPFLDebugSettings::GetDebugInt(TEXT("BlueprintInt"), 0), 1ll << 40);
	EXPECT_EQ(UDebugSettings::Get()->GetString(TEXT("BlueprintText"), FString()), TEXT("x"));
	EXPECT_EQ(Start()->GetInt(TEXT("BlueprintInt"), 0), 1ll << 40) << "A write is saved at once.";
	// The name exists only as an int, so the bool falls back to the given default.
	EXPECT_TRUE(UBPFLDebugSettings::GetDebugBool(TEXT("BlueprintInt"), true));
}
