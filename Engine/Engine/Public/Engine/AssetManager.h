#pragma once

#include "AssetRegistry/AssetData.h"
#include "UObject/Object.h"
#include "AssetManager.generated.h"

/** Lists assets and content classes by their primary type: "all schematics". Which type one is of, it says itself (GetPrimaryAssetId). */
UCLASS()
class ENGINE_API UAssetManager : public UObject
{
	GENERATED_BODY()

public:
	static UAssetManager& Get();
	static UAssetManager* GetIfInitialized() { return &Get(); }
	static bool IsInitialized() { return true; }

	/** In the order of their paths. False if there are none. */
	bool GetPrimaryAssetDataList(FPrimaryAssetType PrimaryAssetType, TArray<FAssetData>& AssetDataList) const;
	bool GetPrimaryAssetIdList(FPrimaryAssetType PrimaryAssetType, TArray<FPrimaryAssetId>& PrimaryAssetIdList) const;
	bool GetPrimaryAssetData(const FPrimaryAssetId& PrimaryAssetId, FAssetData& AssetData) const;
	FSoftObjectPath GetPrimaryAssetPath(const FPrimaryAssetId& PrimaryAssetId) const;
	/** The asset if it is loaded: the class, for a content class. */
	UObject* GetPrimaryAssetObject(const FPrimaryAssetId& PrimaryAssetId) const { return GetPrimaryAssetPath(PrimaryAssetId).ResolveObject(); }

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
