#pragma once

#include "AssetRegistry/AssetData.h"
#include "UObject/Object.h"
#include "AssetManager.generated.h"

class FStreamableManager;

/** Lists assets and content classes by primary asset type, such as all schematics. Each declares its type in GetPrimaryAssetId. */
UCLASS()
class ENGINE_API UAssetManager : public UObject
{
	GENERATED_BODY()

public:
	static UAssetManager& Get();
	static bool IsInitialized() { return true; }
	static FStreamableManager& GetStreamableManager();

	/** Lists the assets of a type, sorted by path. Returns false if there are none. */
	bool GetPrimaryAssetDataList(FPrimaryAssetType PrimaryAssetType, TArray<FAssetData>& AssetDataList) const;
	bool GetPrimaryAssetIdList(FPrimaryAssetType PrimaryAssetType, TArray<FPrimaryAssetId>& PrimaryAssetIdList) const;

private:
	struct FEntry
	{
		FPrimaryAssetId Id;
		FAssetData Data;
	};
	mutable TArray<FEntry> Entries;
	mutable bool bListed = false;

	const TArray<FEntry>& GetEntries() const;
};
