#pragma once

#include "Buildings.h"
#include "Misc/FileHelper.h"
#include "Save/KRCompressedArchive64.h"
#include "Save/KRCustomVersions.h"
#include "Save/KRSaveSession.h"
#include "Save/KRSaveSystem.h"

/**
 * Saves, marks the data of the objects as written by an older version, and loads that.
 * An object that holds items stays as it is, since items were written in another form before version 43.
 */
inline FTestWorld& RestartAsVersion(FBuildingFixture& Fixture, FTestWorld& World, int32 Version)
{
	Fixture.Save(World);
	Fixture.CloseWorld(World);
	CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);

	const FString Path = UKRSaveSystem::GetSaveDirectoryPath() + TEXT("server/Restart.sav");
	TArray64<uint8> Bytes, Body, Compressed;
	FSaveHeader Header;
	FFileHelper::LoadFileToArray(Bytes, *Path);
	FKRMemoryReader64 Reader(Bytes);
	EXPECT_TRUE(UKRSaveSession::SerializeHeader(Reader, Header));
	const int64 HeaderSize = Reader.Tell();
	EXPECT_TRUE(UncompressSaveBody(TArray64<uint8>(Bytes.GetData() + HeaderSize, Bytes.Num() - HeaderSize), Header.SaveVersion, Body));

	const auto HoldsItems = [](TConstArrayView<uint8> Data)
	{
		constexpr std::string_view TypeOfItems = "InventoryItem";
		return std::string_view(reinterpret_cast<const char*>(Data.GetData()), Data.Num()).find(TypeOfItems) != std::string_view::npos;
	};
	// The data of an object starts with its version, a flag and its size.
	for (int64 At = 0; At + 12 <= Body.Num(); ++At)
	{
		int32 Words[3];
		FMemory::Memcpy(Words, &Body[At], sizeof(Words));
		if (Words[0] == FSaveCustomVersion::LatestVersion && uint32(Words[1]) <= 1 && Words[2] > 8 && Words[2] < 0x8000 && Words[2] % 256 != 0
			&& At + 12 + Words[2] <= Body.Num() && !HoldsItems(TConstArrayView<uint8>(&Body[At + 12], Words[2])))
		{
			Body[At] = uint8(Version);
		}
	}

	CompressSaveBody(Body, Compressed);
	Bytes.SetNum(HeaderSize);
	Bytes.Append(Compressed);
	FFileHelper::SaveArrayToFile(Bytes, *Path);
	return Fixture.Open(TEXT("?loadgame=Restart"));
}
