#pragma once

#include "AssetRegistry/ARFilter.h"
#include "AssetRegistry/AssetData.h"
#include "Delegates/Delegate.h"
#include "Templates/Function.h"

/**
 * Lists all assets and content classes below the mounted folders. It reads only the headers of their files and loads no
 * assets. The first call reads the folders; ScanPathsSynchronous finds files that were added later. Game thread only.
 */
class ENGINE_API IAssetRegistry
{
public:
	virtual ~IAssetRegistry() = default;

	static IAssetRegistry* Get();
	static IAssetRegistry& GetChecked() { return *Get(); }

	/** These functions append to the result, sorted by path. They return false if they find nothing. */
	virtual bool GetAssets(const FARFilter& Filter, TArray<FAssetData>& OutAssetData, bool bSkipARFilteredAssets = true) const = 0;
	bool GetAssetsByClass(FTopLevelAssetPath ClassPathName, TArray<FAssetData>& OutAssetData, bool bSearchSubClasses = false) const;
	bool GetAllAssets(TArray<FAssetData>& OutAssetData, bool bIncludeOnlyOnDiskAssets = false) const { return GetAssets(FARFilter(), OutAssetData); }
	virtual FAssetData GetAssetByObjectPath(const FSoftObjectPath& ObjectPath, bool bIncludeOnlyOnDiskAssets = false) const = 0;

	/** Returns all base classes, from the parent up to the root, be they native or content. */
	virtual bool GetAncestorClassNames(FTopLevelAssetPath ClassPathName, TArray<FTopLevelAssetPath>& OutAncestorClassNames) const = 0;
	/** Returns the given classes and all that derive from them, except for the excluded classes and those that derive from them. */
	virtual void GetDerivedClassNames(const TArray<FTopLevelAssetPath>& ClassNames, const TSet<FTopLevelAssetPath>& ExcludedClassNames,
		TSet<FTopLevelAssetPath>& OutDerivedClassNames) const = 0;

	/** Reads all files below these paths, such as "/Game/Items", again. Finds new files, and forgets deleted ones. */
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
