/*
 * Keeps a list of assets, read from the entries of content files, and answers queries from it. The
 * first query or scan searches all mounted roots, and a later scan replaces whatever the list
 * holds below its path, then reports what came and went. Queries about classes join two sources:
 * the parent links found in files, and the classes in memory. The asset descriptions handed out
 * are copies, and they touch the real object only through calls such as GetAsset and GetClass.
 */
#include "AssetRegistry/AssetRegistryModule.h"
#include "AssetRegistry/IAssetRegistry.h"

#include "Misc/PackageName.h"
#include "UObject/Class.h"
#include "UObject/ContentFiles.h"

IMPLEMENT_MODULE(FAssetRegistryModule, AssetRegistry)

const FName FBlueprintTags::GeneratedClassPath = TEXT("GeneratedClass");
const FName FBlueprintTags::ParentClassPath = TEXT("ParentClass");
const FName FBlueprintTags::NativeParentClassPath = TEXT("NativeParentClass");

// ---------------------------------------------------------------------------------------------------------------------

FAssetData::FAssetData(FName InPackageName, FName InAssetName, const FTopLevelAssetPath& InClassPath)
	: PackageName(InPackageName)
	, PackagePath(*FPackageName::GetLongPackagePath(InPackageName.ToString()))
	, AssetName(InAssetName)
	, AssetClassPath(InClassPath)
{}

FAssetData::FAssetData(const UObject* InAsset)
{
	if (InAsset)
	{
		*this = FAssetData(InAsset->GetOutermost()->GetFName(), InAsset->GetFName(), InAsset->GetClass()->GetClassPathName());
	}
}

UClass* FAssetData::GetClass() const { return Cast<UClass>(StaticLoadObject(UClass::StaticClass(), nullptr, *AssetClassPath.ToString())); }

// Loads the class, so a filter over many assets can be slow. A class that can't be loaded counts
// as no match.
bool FAssetData::IsInstanceOf(const UClass* BaseClass) const
{
	const UClass* const Class = GetClass();
	return Class && Class->IsChildOf(BaseClass);
}

UObject* FAssetData::FastGetAsset(bool bLoad) const { return !IsValid() ? nullptr : bLoad ? ToSoftObjectPath().TryLoad() : ToSoftObjectPath().ResolveObject(); }

UObject* FAssetData::GetAsset() const { return FastGetAsset(true); }

// Leaves OutTagValue as it was if the tag is missing.
bool FAssetData::GetTagValue(FName InTagName, FString& OutTagValue) const
{
	const FString* const Value = TagsAndValues.Find(InTagName);
	if (Value)
	{
		OutTagValue = *Value;
	}
	return Value != nullptr;
}

FString FAssetData::GetTagValueRef(FName InTagName) const
{
	FString Value;
	GetTagValue(InTagName, Value);
	return Value;
}

FPrimaryAssetId FAssetData::GetPrimaryAssetId() const
{
	const UObject* Object = GetAsset();
	if (const UClass* const Class = Cast<UClass>(Object))
	{
		// A class object would answer for itself, so its default object is asked on behalf of the
		// instances.
		Object = Class->GetDefaultObject();
	}
	return Object ? Object->GetPrimaryAssetId() : FPrimaryAssetId();
}

// ---------------------------------------------------------------------------------------------------------------------

bool IAssetRegistry::GetAssetsByClass(FTopLevelAssetPath ClassPathName, TArray<FAssetData>& OutAssetData, bool bSearchSubClasses) const
{
	FARFilter Filter;
	Filter.ClassPaths.Add(ClassPathName);
	Filter.bRecursiveClasses = bSearchSubClasses;
	return GetAssets(Filter, OutAssetData);
}

namespace
{
	// Compares whole folder names. "/Game/Items" contains "/Game/Items/Ore" and itself, but not
	// "/Game/ItemsOld", where the character at index 11 is 'O' instead of a slash. If the folder
	// ends with a slash, StartsWith has already checked the boundary.
	bool IsBelow(const FString& Path, const FString& Folder)
	{
		return Path.StartsWith(Folder) && (Path.Len() == Folder.Len() || Folder.EndsWith(TEXT("/")) || Path[Folder.Len()] == '/');
	}

	class FAssetRegistry : public IAssetRegistry
	{
	public:
		bool GetAssets(const FARFilter& Filter, TArray<FAssetData>& OutAssetData, bool bSkipARFilteredAssets) const override
		{
			EnsureScanned();
			TSet<FTopLevelAssetPath> Classes;
			if (Filter.bRecursiveClasses)
			{
				GetDerivedClassNames(Filter.ClassPaths, Filter.RecursiveClassPathsExclusionSet, Classes);
			}
			else
			{
				Classes.Append(Filter.ClassPaths);
			}
			const int32 Before = OutAssetData.Num();
			for (const FAssetData& Asset : Assets)
			{
				// Looks at the filter's list rather than the expanded set: if the exclusions leave
				// no class, nothing matches, while an empty list admits each class.
				if ((Filter.ClassPaths.Num() == 0 || Classes.Contains(Asset.AssetClassPath)) && Matches(Filter, Asset))
				{
					OutAssetData.Add(Asset);
				}
			}
			return OutAssetData.Num() > Before;
		}

		FAssetData GetAssetByObjectPath(const FSoftObjectPath& ObjectPath, bool bIncludeOnlyOnDiskAssets) const override
		{
			EnsureScanned();
			for (const FAssetData& Asset : Assets)
			{
				if (Asset.PackageName == ObjectPath.GetLongPackageFName() && Asset.AssetName == ObjectPath.GetAssetFName())
				{
					return Asset;
				}
			}
			return FAssetData();
		}

		bool GetAncestorClassNames(FTopLevelAssetPath ClassPathName, TArray<FTopLevelAssetPath>& OutAncestorClassNames) const override
		{
			EnsureScanned();
			const int32 Before = OutAncestorClassNames.Num();
			FTopLevelAssetPath Path = ClassPathName;
			while (const FTopLevelAssetPath* const Parent = ContentParents.Find(Path))
			{
				if (OutAncestorClassNames.Contains(*Parent))
				{
					return true; // the files refer to each other in a circle
				}
				Path = *Parent;
				OutAncestorClassNames.Add(Path);
			}
			// The walk stopped at the first class without a link from a file. If that is a native
			// parent, the loop has added it already, so the native chain goes on from its
			// superclass.
			const UClass* const Native = FindObject<UClass>(nullptr, *Path.ToString());
			for (const UClass* Class = Native ? Native->GetSuperClass() : nullptr; Class; Class = Class->GetSuperClass())
			{
				OutAncestorClassNames.Add(Class->GetClassPathName());
			}
			return Native || OutAncestorClassNames.Num() > Before;
		}

		void GetDerivedClassNames(const TArray<FTopLevelAssetPath>& ClassNames, const TSet<FTopLevelAssetPath>& ExcludedClassNames,
			TSet<FTopLevelAssetPath>& OutDerivedClassNames) const override
		{
			EnsureScanned();
			TArray<FTopLevelAssetPath> Open = ClassNames;
			while (Open.Num() > 0)
			{
				const FTopLevelAssetPath Path = Open.Pop();
				// The result also serves as the record of visited classes, which ends circles and
				// repeats. An excluded class is dropped before its children are queued, so they
				// appear only if another route leads to them.
				if (ExcludedClassNames.Contains(Path) || OutDerivedClassNames.Contains(Path))
				{
					continue;
				}
				OutDerivedClassNames.Add(Path);
				if (const UClass* const Class = FindObject<UClass>(nullptr, *Path.ToString()))
				{
					for (const UClass* Subclass : Class->GetSubclasses())
					{
						Open.Add(Subclass->GetClassPathName());
					}
				}
				for (const auto& Pair : ContentParents)
				{
					if (Pair.Value == Path)
					{
						Open.Add(Pair.Key);
					}
				}
			}
		}

		void ScanPathsSynchronous(const TArray<FString>& InPaths, bool bForceRescan, bool bIgnoreDenyListScanFilters) override
		{
			EnsureScanned();
			for (const FString& Path : InPaths)
			{
				Scan(Path);
			}
		}

		void SearchAllAssets(bool bSynchronousSearch) override
		{
			// Set first, because the events sent during a scan may lead to queries, and
			// EnsureScanned would then start the search again.
			bScanned = true;
			TArray<FString> Roots;
			FPackageName::QueryRootContentPaths(Roots);
			for (const FString& Root : Roots)
			{
				Scan(Root);
			}
			FilesLoadedEvent.Broadcast();
		}

	private:
		TArray<FAssetData> Assets; // sorted by path
		// Leads from a content class to its direct parent, native or content. Only classes from
		// files are keys, so a failed lookup marks the end of the content part.
		TMap<FTopLevelAssetPath, FTopLevelAssetPath> ContentParents;
		bool bScanned = false;

		void EnsureScanned() const
		{
			if (!bScanned)
			{
				const_cast<FAssetRegistry*>(this)->SearchAllAssets(true);
			}
		}

		static bool Matches(const FARFilter& Filter, const FAssetData& Asset)
		{
			if (Filter.PackageNames.Num() && !Filter.PackageNames.Contains(Asset.PackageName))
			{
				return false;
			}
			if (Filter.SoftObjectPaths.Num() && !Filter.SoftObjectPaths.Contains(Asset.ToSoftObjectPath()))
			{
				return false;
			}
			const FString AssetPath = Filter.PackagePaths.Num() ? Asset.PackagePath.ToString() : FString();
			// For the folder "/Game/Items", the asset "/Game/Items/Rare/Gem" matches only with
			// bRecursivePaths, as its own folder is "/Game/Items/Rare".
			if (Filter.PackagePaths.Num()
				&& !Filter.PackagePaths.ContainsByPredicate(
					[&](const FName& Path) { return Filter.bRecursivePaths ? IsBelow(AssetPath, Path.ToString()) : Path == Asset.PackagePath; }))
			{
				return false;
			}
			// One matching tag is enough; without tags in the filter the test passes from the
			// start.
			bool bHasTag = Filter.TagsAndValues.Num() == 0;
			for (const auto& Tag : Filter.TagsAndValues)
			{
				bHasTag |= Tag.Value.IsSet() ? Asset.TagsAndValues.ContainsKeyValue(Tag.Key, Tag.Value.GetValue()) : Asset.TagsAndValues.Contains(Tag.Key);
			}
			return bHasTag;
		}

		/** Reads the files below a path again, and updates the known assets. */
		void Scan(const FString& Path)
		{
			const FTopLevelAssetPath ClassOfClasses(TEXT("/Script/Engine"), TEXT("BlueprintGeneratedClass"));

			TArray<FString> PackageNames;
			FContentFiles::FindPackages(Path, PackageNames);
			TArray<FAssetData> Found;
			for (const FString& PackageName : PackageNames)
			{
				TArray<FContentEntry> Entries;
				FContentFiles::ReadEntries(PackageName, Entries);
				for (const FContentEntry& Entry : Entries)
				{
					const FTopLevelAssetPath ClassPath(Entry.ClassPath);
					// For a class, the entry's ClassPath names its parent, so the list gets the
					// fixed class of classes instead and the parent goes into ContentParents.
					FAssetData& Asset = Found.Emplace_GetRef(Entry.PackageName, Entry.ObjectName, Entry.bIsClass ? ClassOfClasses : ClassPath);
					for (const auto& Tag : Entry.Tags)
					{
						Asset.TagsAndValues.Add(Tag.Key, Tag.Value);
					}
					if (Entry.bIsClass)
					{
						ContentParents.Add(FTopLevelAssetPath(Entry.PackageName, Entry.ObjectName), ClassPath);
					}
				}
			}

			TArray<FAssetData> Gone;
			TSet<FAssetData> Known;
			// Goes backwards so that RemoveAt moves only entries already visited. Surviving assets
			// are removed too, since Found brings them back with fresh tags.
			for (int32 Index = Assets.Num() - 1; Index >= 0; --Index)
			{
				if (IsBelow(Assets[Index].PackageName.ToString(), Path))
				{
					Known.Add(Assets[Index]);
					if (!Found.Contains(Assets[Index]))
					{
						ContentParents.Remove(FTopLevelAssetPath(Assets[Index].PackageName, Assets[Index].AssetName));
						Gone.Add(Assets[Index]);
					}
					Assets.RemoveAt(Index);
				}
			}
			// Waits until all files of this scan are read, because a class may come before its
			// parent and the tags need the chain of parents.
			for (FAssetData& Asset : Found)
			{
				if (Asset.AssetClassPath == ClassOfClasses)
				{
					AddClassTags(Asset);
				}
			}
			Assets.Append(Found);
			// Entries of the same package compare as equal, so the stable sort keeps their order
			// from the file.
			Assets.StableSort(
				[](const FAssetData& A, const FAssetData& B) { return A.PackageName != B.PackageName && A.PackageName.LexicalLess(B.PackageName); });

			// Sent last, so that handlers which query the registry see the new list.
			for (const FAssetData& Asset : Gone)
			{
				AssetRemovedEvent.Broadcast(Asset);
			}
			for (const FAssetData& Asset : Found)
			{
				// An asset that was merely read again isn't announced, even if its tags changed.
				if (!Known.Contains(Asset))
				{
					AssetAddedEvent.Broadcast(Asset);
				}
			}
		}

		void AddClassTags(FAssetData& Asset) const
		{
			const auto Export = [](const FTopLevelAssetPath& ClassOfClass, const FTopLevelAssetPath& Path)
			{ return ClassOfClass.ToString() + TEXT("'") + Path.ToString() + TEXT("'"); };
			const FTopLevelAssetPath NativeClass(TEXT("/Script/CoreUObject"), TEXT("Class"));
			const FTopLevelAssetPath Own(Asset.PackageName, Asset.AssetName);

			FTopLevelAssetPath Native = Own;
			// The limit of 100 steps ends the walk if files name each other as parents in a
			// circle.
			for (int32 Depth = 0; const FTopLevelAssetPath* const Parent = Depth < 100 ? ContentParents.Find(Native) : nullptr; ++Depth)
			{
				Native = *Parent;
			}
			const FTopLevelAssetPath Parent = ContentParents.FindRef(Own);
			Asset.TagsAndValues.Add(FBlueprintTags::GeneratedClassPath, Export(Asset.AssetClassPath, Own));
			// A parent that is itself a key is a content class. For the native parent
			// "/Script/Engine.Actor" the value is
			// "/Script/CoreUObject.Class'/Script/Engine.Actor'".
			Asset.TagsAndValues.Add(FBlueprintTags::ParentClassPath, Export(ContentParents.Contains(Parent) ? Asset.AssetClassPath : NativeClass, Parent));
			Asset.TagsAndValues.Add(FBlueprintTags::NativeParentClassPath, Export(NativeClass, Native));
		}
	};
}

IAssetRegistry* IAssetRegistry::Get()
{
	static FAssetRegistry Registry;
	return &Registry;
}
