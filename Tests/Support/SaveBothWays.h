#pragma once

#include "Containers/StringConv.h"
#include "Engine/World.h"
#include "HAL/FileManager.h"
#include "HAL/IConsoleManager.h"
#include "Misc/FileHelper.h"
#include "Save/KRCompressedArchive64.h"
#include "Save/KRSaveSession.h"
#include "Save/KRSaveSystem.h"

#include <algorithm>
#include <gtest/gtest.h>

/**
 * Saves the world under this name, and waits until the file is complete. A save copies the objects and writes their bytes in the background, so these are
 * compared with the bytes of objects that are serialized at once.
 */
inline void SaveBothWays(UWorld* World, const TCHAR* SaveName)
{
	const auto SaveAndRead = [World](const TCHAR* Name, bool bIsCopied)
	{
		IConsoleManager::Get().FindConsoleVariable(TEXT("KR.SaveSession.EnableParallelSerialize"))->Set(bIsCopied);
		EXPECT_TRUE(UKRSaveSession::Get(World)->SaveAndWait(Name)) << TCHAR_TO_UTF8(Name);
		TArray64<uint8> File, Body;
		FFileHelper::LoadFileToArray(File, *(UKRSaveSystem::GetSaveDirectoryPath() + TEXT("server/") + Name + TEXT(".sav")), FILEREAD_Silent);
		FKRMemoryReader64 Reader(File);
		FSaveHeader Header;
		EXPECT_TRUE(UKRSaveSession::SerializeHeader(Reader, Header));
		File.RemoveAt(0, Reader.Tell());
		EXPECT_TRUE(UncompressSaveBody(File, Header.SaveVersion, Body));
		return Body;
	};
	const TCHAR* const OtherName = TEXT("SerializedAtOnce");
	TArray64<uint8> Serialized = SaveAndRead(OtherName, false);
	const TArray64<uint8> Copied = SaveAndRead(SaveName, true);
	if (Copied != Serialized)
	{
		Serialized = SaveAndRead(OtherName, false); // A wreck connects its wires again after a save, which can change the order of the objects once.
	}
	IFileManager::Get().Delete(*(UKRSaveSystem::GetSaveDirectoryPath() + TEXT("server/") + OtherName + TEXT(".sav")));
	if (Copied != Serialized)
	{
		const int64 Same = std::ranges::mismatch(Copied, Serialized).in1 - Copied.begin();
		const auto GetText = [Same](const TArray64<uint8>& Body)
		{
			std::string Text;
			for (int64 At = std::max<int64>(Same - 200, 0); At < std::min<int64>(Same + 100, Body.Num()); ++At)
			{
				Text += Body[At] >= ' ' && Body[At] < 127 ? char(Body[At]) : '_';
			}
			return Text;
		};
		ADD_FAILURE() << "The bytes differ from " << Same << " on, of " << Copied.Num() << " and " << Serialized.Num() << ".\n"
					  << GetText(Copied) << '\n'
					  << GetText(Serialized);
	}
}
