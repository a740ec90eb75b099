#pragma once

#include "AssetRegistry/ARFilter.h"
#include "AssetRegistry/AssetData.h"
#include "Delegates/Delegate.h"
#include "Templates/Function.h"

/**
 * All assets and content classes of the mounted folders, by the headings of their files: nothing is loaded. Read on the first
 * question; files that come later are found by ScanPathsSynchronous. Game thread only.
 */
class ENGINE_API IAssetRegistry
{
public:
	virtual ~IAssetRegistry() = default;

	static IAssetRegistry* Get();
	static IAssetRegistry& GetChecked() { return *Get(); }

	/** All of these append to the result, in the order of their paths, and return false if there was nothing. */
	virtual bool GetAssets(const FARFilter& Filter, TArray<FAssetData>& OutAssetData, bool bSkipARFilteredAssets = true) const = 0;
	bool GetAssetsByClass(FTopLevelAssetPath ClassPathName, TArray<FAssetData>& OutAssetData, bool bSearchSubClasses = false) const;
	bool GetAllAssets(TArray<FAssetData>& OutAssetData, bool bIncludeOnlyOnDiskAssets = false) const { return GetAssets(FARFilter(), OutAssetData); }
	virtual FAssetData GetAssetByObjectPath(const FSoftObjectPath& ObjectPath, bool bIncludeOnlyOnDiskAssets = false) const = 0;

	/** From the class's own parent to the root, content or not. */
	virtual bool GetAncestorClassNames(FTopLevelAssetPath ClassPathName, TArray<FTopLevelAssetPath>& OutAncestorClassNames) const = 0;
	/** The given classes and all that derive from them, without the excluded ones and what derives from those. */
	virtual void GetDerivedClassNames(const TArray<FTopLevelAssetPath>& ClassNames, const TSet<FTopLevelAssetPath>& ExcludedClassNames,
		TSet<FTopLevelAssetPath>& OutDerivedClassNames) const = 0;

	/** Reads the headings below these paths ("/Game/Items") anew: files may have come and gone. */
	virtual void ScanPathsSynchronous(const TArray<FString>& InPaths, bool bForceRescan = false, bool bIgnoreDenyListScanFilters = false) = 0;
	virtual void SearchAllAssets(bool bSynchronousSearch) = 0;
	virtual bool IsLoadingAssets() const { return false; }
	virtual void WaitForCompletion() {}

	DECLARE_EVENT_OneParam(IAssetRegistry, FAssetEvent, const FAssetData&);
	FAssetEvent& OnAssetAdded() { return AssetAddedEvent; }
	FAssetEvent& OnAssetRemoved() { return AssetRemovedEvent; }
	DECLARE_EVENT(IAssetRegistry, FFilesLoadedEvent);

protected:
	FAssetEvent AssetAddedEvent;
	FAssetEvent AssetRemovedEvent;
	FFilesLoadedEvent FilesLoadedEvent;
};
