/*
 * Builds the icon table mIconData and answers lookups about icons. CompileIconDatabase collects
 * the icons of items used by recipes that schematics unlock, merges them and the authored lists
 * into the table with one entry per image, and then hides entries whose item class no longer
 * loads. Entries are matched by texture and keep their ID from one compile to the next, until
 * ClearIconDatabase empties the table. Lookups by type or ID go to the icon database subsystem of
 * the world, not to this table.
 */
#include "Map/KRIconLibrary.h"

#include "AssetRegistry/IAssetRegistry.h"
#include "Engine/Texture2D.h"
#include "KRLogCategories.h"
#include "Map/KRIconDatabaseSubsystem.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRSchematic.h"
#include "Progression/KRUnlockTypes.h"
#include "Resources/KRBuildingDescriptor.h"
#include "Resources/KREquipmentDescriptor.h"
#include "UObject/Package.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRIconLibrary )

namespace
{
	/** Returns the first folder of a package name with its slashes, such as "/Game/". */
	FString GetContentRoot( const FString& packageName )
	{
		// The search starts at index 1 to pass over the leading slash: in "/Game/Map/Icons" it
		// finds the slash at 5, and the first 6 characters are "/Game/".
		return packageName.Left( packageName.Find( TEXT( "/" ), ESearchCase::CaseSensitive, ESearchDir::FromStart, 1 ) + 1 );
	}

	/** The icons of the items that recipes use, with one entry for each use. */
	struct FItemIconCandidates
	{
		void AddSchematicsBelow( const FString& contentRoot )
		{
			TSet<FTopLevelAssetPath> Paths;
			// The registry also knows classes that are not loaded. It returns just their names,
			// and those outside the content root are never loaded here.
			IAssetRegistry::GetChecked().GetDerivedClassNames( { UKRSchematic::StaticClass()->GetClassPathName() }, {}, Paths );
			for( const FTopLevelAssetPath& Path : Paths )
			{
				const bool IsOwn = Path.GetPackageName().ToString().StartsWith( contentRoot );
				if( UClass* const Schematic = IsOwn ? TSoftClassPtr<UKRSchematic>( FSoftObjectPath( Path ) ).LoadSynchronous() : nullptr )
				{
					AddSchematic( Schematic );
				}
			}
		}

		void AddSchematic( TSubclassOf<UKRSchematic> schematic )
		{
			for( const UKRUnlockRecipe* const Unlock : UKRSchematic::GetUnlocksOfClass<UKRUnlockRecipe>( schematic ) )
			{
				for( const TSubclassOf<UKRRecipe>& Recipe : Unlock->GetRecipesToUnlock() )
				{
					AddItems( UKRRecipe::GetIngredients( Recipe ) );
					AddItems( UKRRecipe::GetProducts( Recipe ) );
				}
			}
		}

		void AddItems( const TArray<FItemAmount>& amounts )
		{
			for( const FItemAmount& Amount : amounts )
			{
				if( UClass* const Item = Amount.ItemClass )
				{
					TArray<FIconData>& List = Item->IsChildOf<UKRBuildingDescriptor>() ? Buildings
						: Item->IsChildOf<UKREquipmentDescriptor>()                    ? Equipment
																					   : Parts;
					FIconData& Icon = List.AddDefaulted_GetRef();
					Icon.Texture = UKRItemDescriptor::GetBigIcon( Item );
					Icon.ItemDescriptor = Item;
					Icon.IconName = UKRItemDescriptor::GetItemName( Item );
				}
			}
		}

		TArray<FIconData> Buildings;
		TArray<FIconData> Equipment;
		TArray<FIconData> Parts;
	};

	/** Brings a compiled icon up to date with a candidate of the same image. */
	void RefreshIcon( FIconData& entry, const FIconData& candidate, EIconType type, bool isAuthored )
	{
		UE_CLOG( entry.IconType != type, LogGame, Log, TEXT( "Found duplicate icon but the IconTypes mismatch! %s" ), *candidate.Texture.ToString() );
		if( isAuthored )
		{
			entry.DisplayNameOverride = true;
			entry.IconName = candidate.IconName;
			// The entry keeps its type unless the image is in the material list: a Part that is
			// also listed there becomes a Material.
			entry.IconType = type == EIconType::ESIT_Material ? type : entry.IconType;
		}
		else if( !candidate.ItemDescriptor.IsNull() )
		{
			entry.ItemDescriptor = candidate.ItemDescriptor.LoadSynchronous();
			// GetIconNameFromIconData reads an item's name from its class. If the image is
			// authored too, the later authored merge writes the name again.
			entry.IconName = FText::GetEmpty();
		}
	}
}

FText UKRIconLibrary::GetIconNameFromIconData( const FIconData& iconData )
{
	if( iconData.DisplayNameOverride )
	{
		return iconData.IconName;
	}
	// Get does not load the class, so an item that is not in memory falls through to the stored
	// name.
	if( UClass* const Item = iconData.ItemDescriptor.Get() )
	{
		return UKRItemDescriptor::GetItemName( Item );
	}
	return iconData.IconName.IsEmpty() ? FText::FromString( TEXT( "N/A" ) ) : iconData.IconName;
}

void UKRIconLibrary::GetAllIconDataForType( UObject* worldContext, EIconType iconType, bool includeHidden, TArray<FIconData>& out_iconData )
{
	if( const AKRIconDatabaseSubsystem* const Database = AKRIconDatabaseSubsystem::Get( worldContext ) )
	{
		Database->GetAllIconDataForType( iconType, includeHidden, out_iconData );
	}
}

bool UKRIconLibrary::GetIconDataForIconID( UObject* worldContext, int32 iconID, FIconData& out_iconData )
{
	const AKRIconDatabaseSubsystem* const Database = AKRIconDatabaseSubsystem::Get( worldContext );
	return Database && Database->GetIconDataForIconID( iconID, out_iconData );
}

FString UKRIconLibrary::CompileIconDatabase()
{
	FItemIconCandidates Items;
	Items.AddSchematicsBelow( GetContentRoot( GetOutermost()->GetName() ) );

	// The order matters: item icons come first, so that an authored icon with the same image has
	// the last word on the name. Candidates are references into Items and this object, not copies.
	const struct
	{
		const TCHAR* Name;
		const TArray<FIconData>& Candidates;
		EIconType Type;
		bool IsAuthored;
	} Kinds[] = {
		{ TEXT( "Building" ), Items.Buildings, EIconType::ESIT_Building, false },
		{ TEXT( "Equipment" ), Items.Equipment, EIconType::ESIT_Equipment, false },
		{ TEXT( "Parts" ), Items.Parts, EIconType::ESIT_Part, false },
		{ TEXT( "Monochrome" ), mMonochromeIconData, EIconType::ESIT_Monochrome, true },
		{ TEXT( "Custom" ), mCustomIconData, EIconType::ESIT_Custom, true },
		{ TEXT( "Material" ), mMaterialIconData, EIconType::ESIT_Material, true },
		{ TEXT( "MapStamp" ), mMapStampIconData, EIconType::ESIT_MapStamp, true },
	};

	FString Found, Added;
	for( const auto& Kind : Kinds )
	{
		// This counts uses, not images: an item listed by five recipes adds five here, but at most
		// one to the Added line.
		Found += FString::Printf( TEXT( "\nFound %i %s Icons" ), Kind.Candidates.Num(), Kind.Name );
		Added += FString::Printf( TEXT( "\n+Added %i New %s Icons" ), MergeIcons( Kind.Candidates, Kind.Type, Kind.IsAuthored ), Kind.Name );
	}
	return FString::Printf( TEXT( "Results--------------\n%s%s\n-Removed %i Stale Icons" ), *Found, *Added, HideStaleIcons() );
}

int32 UKRIconLibrary::MergeIcons( const TArray<FIconData>& candidates, EIconType type, bool isAuthored )
{
	int32 HighestID = 0;
	// Hidden entries count too, so their IDs are not handed out again. With the IDs 3, 7 and 5 the
	// next icon gets 8, and an empty table starts at 1.
	for( const FIconData& Icon : mIconData )
	{
		HighestID = FMath::Max( HighestID, Icon.ID );
	}

	const int32 NumBefore = mIconData.Num();
	for( const FIconData& Candidate : candidates )
	{
		if( !Candidate.Texture.IsValid() )
		{
			continue;
		}
		// The search also sees icons added earlier in this loop, so repeated candidates end up in
		// one entry.
		if( FIconData* const Entry = mIconData.FindByPredicate( [ &Candidate ]( const FIconData& icon ) { return icon.Texture == Candidate.Texture; } ) )
		{
			RefreshIcon( *Entry, Candidate, type, isAuthored );
			continue;
		}
		FIconData& Icon = mIconData.Add_GetRef( Candidate );
		Icon.ID = ++HighestID;
		Icon.IconType = type;
		Icon.DisplayNameOverride = isAuthored;
	}
	return mIconData.Num() - NumBefore;
}

int32 UKRIconLibrary::HideStaleIcons()
{
	int32 NumHidden = 0;
	for( FIconData& Icon : mIconData )
	{
		if( !Icon.Hidden && !Icon.ItemDescriptor.IsNull() && !Icon.ItemDescriptor.LoadSynchronous() )
		{
			UE_LOG( LogGame, Display,
				TEXT( "Marked Icon '%s' (ID %d) as Hidden because it has an Item Descriptor '%s' that is not Null but cannot be Loaded." ),
				*Icon.IconName.ToString(), Icon.ID, *Icon.ItemDescriptor.ToString() );
			Icon.Hidden = true;
			// The path is cleared after the log has printed it. The entry itself stays in the
			// table, which keeps its ID taken.
			Icon.ItemDescriptor.Reset();
			++NumHidden;
		}
	}
	return NumHidden;
}

FString UKRIconLibrary::ClearIconDatabase( FString password )
{
	if( !password.Equals( GetDefault<UKRIconLibrary>()->mClearingPassword, ESearchCase::IgnoreCase ) )
	{
		return TEXT( "Incorrect Password!" );
	}
	mIconData.Empty();
	return TEXT( "Icon Data Cleared!" );
}
