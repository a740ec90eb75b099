/*
 * Answers queries for primary assets by type, using what the asset registry knows. Most queries
 * read a cached list, which is built on demand and becomes stale when the registry reports an
 * added or removed asset. A data query for a type that is named like a class skips that list and
 * filters the registry by class instead.
 */
#include "Engine/AssetManager.h"

#include "AssetRegistry/IAssetRegistry.h"
#include "UObject/Class.h"
#include "UObject/Package.h"

UAssetManager& UAssetManager::Get()
{
	static UAssetManager* Manager = nullptr;
	if (!Manager)
	{
		Manager = NewObject<UAssetManager>(GetTransientPackage(), UAssetManager::StaticClass(), TEXT("AssetManager"));
		// The static pointer is invisible to the garbage collector, so the root set has to keep
		// the manager alive.
		Manager->AddToRoot();
		const auto Forget = [](const FAssetData&) { Manager->bListed = false; };
		IAssetRegistry::GetChecked().OnAssetAdded().AddLambda(Forget);
		IAssetRegistry::GetChecked().OnAssetRemoved().AddLambda(Forget);
	}
	return *Manager;
}

const TArray<UAssetManager::FEntry>& UAssetManager::GetEntries() const
{
	// The registry is asked before the flag is tested, so if this call itself makes the registry
	// report assets, the list is rebuilt below.
	TArray<FAssetData> Assets;
	IAssetRegistry::GetChecked().GetAllAssets(Assets);
	if (!bListed)
	{
		// Only a loaded asset can tell its type. The flag is set first, because loading an asset may call this function again.
		bListed = true;
		// The list is built apart from Entries, so a nested call returns the previous complete
		// list instead of a half-filled one.
		TArray<FEntry> Found;
		for (const FAssetData& Asset : Assets)
		{
			const FPrimaryAssetId Id = Asset.GetPrimaryAssetId();
			if (Id.IsValid())
			{
				Found.Add({ Id, Asset });
			}
		}
		Entries = MoveTemp(Found);
	}
	return Entries;
}

bool UAssetManager::GetPrimaryAssetDataList(FPrimaryAssetType PrimaryAssetType, TArray<FAssetData>& AssetDataList) const
{
	// The array may already contain assets of the caller, so the result only tells whether this
	// call added some.
	const int32 Before = AssetDataList.Num();
	if (const UClass* const BaseClass = FindFirstObject<UClass>(*PrimaryAssetType.ToString()))
	{
		// A type with the name of a class contains only assets of that class, so no others need to be loaded.
		TSet<FTopLevelAssetPath> Classes;
		IAssetRegistry::GetChecked().GetDerivedClassNames({ BaseClass->GetClassPathName() }, {}, Classes);
		TArray<FAssetData> Assets;
		IAssetRegistry::GetChecked().GetAllAssets(Assets);
		for (const FAssetData& Asset : Assets)
		{
			// The second test finds an asset that is itself one of the classes: its own path is in
			// the set, not the path of its class.
			const bool bIsOfClass = Classes.Contains(Asset.AssetClassPath) || Classes.Contains(FTopLevelAssetPath(Asset.PackageName, Asset.AssetName));
			if (bIsOfClass && Asset.GetPrimaryAssetId().PrimaryAssetType == PrimaryAssetType)
			{
				AssetDataList.Add(Asset);
			}
		}
		return AssetDataList.Num() > Before;
	}
	for (const FEntry& Entry : GetEntries())
	{
		if (Entry.Id.PrimaryAssetType == PrimaryAssetType)
		{
			AssetDataList.Add(Entry.Data);
		}
	}
	return AssetDataList.Num() > Before;
}

bool UAssetManager::GetPrimaryAssetIdList(FPrimaryAssetType PrimaryAssetType, TArray<FPrimaryAssetId>& PrimaryAssetIdList) const
{
	const int32 Before = PrimaryAssetIdList.Num();
	for (const FEntry& Entry : GetEntries())
	{
		if (Entry.Id.PrimaryAssetType == PrimaryAssetType)
		{
			PrimaryAssetIdList.Add(Entry.Id);
		}
	}
	return PrimaryAssetIdList.Num() > Before;
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(AssetManager)
