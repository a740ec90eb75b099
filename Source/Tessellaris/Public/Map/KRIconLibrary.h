#pragma once

#include "Engine/DataAsset.h"
#include "Internationalization/Text.h"
#include "UObject/SoftObjectPtr.h"
#include "UObject/TopLevelAssetPath.h"
#include "KRIconLibrary.generated.h"

class UKRItemDescriptor;

/** The category under which the icon pickers list an icon. */
UENUM( BlueprintType )
enum class EIconType : uint8
{
	ESIT_Building,
	ESIT_Part,
	ESIT_Equipment,
	ESIT_Monochrome,
	ESIT_Material,
	ESIT_Custom,
	ESIT_MapStamp,
	ESIT_None,
};

/** One icon that players can put on signs, blueprints and map markers. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FIconData
{
	GENERATED_BODY()

	/** In a library, the icon's number there, from 1. In the icon database, its local id. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Icon" )
	int32 ID = 0;

	/** A texture, or any other object that can be drawn. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Icon" )
	TSoftObjectPtr<UObject> Texture;

	/** The item that the icon stands for, if any. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Icon" )
	TSoftClassPtr<UKRItemDescriptor> ItemDescriptor;

	/** Whether IconName is shown even if the icon stands for an item. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Icon" )
	bool DisplayNameOverride = false;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Icon" )
	FText IconName;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Icon" )
	EIconType IconType = EIconType::ESIT_None;

	/** A hidden icon is left out of the list of its type, but is still found by its id. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Icon" )
	bool Hidden = false;

	/** Whether the icon pickers show the icon only as the result of a search. */
	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Icon" )
	bool SearchOnly = false;

	UPROPERTY( EditAnywhere, BlueprintReadOnly, Category = "Icon" )
	bool Animated = false;
};

/** Names an icon in a way that holds in every world, whatever libraries it has and in whatever order. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FPersistentGlobalIconId
{
	GENERATED_BODY()

	/** Empty for the default library of the icon database. */
	UPROPERTY( SaveGame, EditAnywhere, BlueprintReadWrite, Category = "Icon" )
	FTopLevelAssetPath IconLibrary;

	/** The icon's number in that library; -1 for no icon. */
	UPROPERTY( SaveGame, EditAnywhere, BlueprintReadWrite, Category = "Icon" )
	int32 IconID = INDEX_NONE;
};

/** A set of icons, defined by content. The game reads only the compiled list, in which an icon never changes its number. */
UCLASS( BlueprintType, Config = Game )
class TESSELLARIS_API UKRIconLibrary : public UPrimaryDataAsset
{
	GENERATED_BODY()

public:
	/** Returns the icon's image, and loads it if need be. Returns null if it has none. */
	UFUNCTION( BlueprintPure, Category = "Icon Library" )
	static UObject* GetTextureFromIconData( const FIconData& iconData ) { return iconData.Texture.LoadSynchronous(); }
	UFUNCTION( BlueprintPure, Category = "Icon Library" )
	static int32 GetIDFromIconData( const FIconData& iconData ) { return iconData.ID; }
	UFUNCTION( BlueprintPure, Category = "Icon Library" )
	static bool GetIsAnimatedFromIconData( const FIconData& iconData ) { return iconData.Animated; }
	UFUNCTION( BlueprintPure, Category = "Icon Library" )
	static EIconType GetIconTypeFromIconData( const FIconData& iconData ) { return iconData.IconType; }
	/** Returns the name of the icon's item if that is in memory and not overridden, and otherwise the stored name. */
	UFUNCTION( BlueprintPure, Category = "Icon Library" )
	static FText GetIconNameFromIconData( const FIconData& iconData );

	/** These two ask the icon database of the world. Without one they leave the result as it is. */
	UFUNCTION( BlueprintCallable, Category = "Icon Library", meta=(WorldContext="worldContext") )
	static void GetAllIconDataForType( UObject* worldContext, EIconType iconType, bool includeHidden, TArray<FIconData>& out_iconData );
	UFUNCTION( BlueprintCallable, Category = "Icon Library", meta=(WorldContext="worldContext") )
	static bool GetIconDataForIconID( UObject* worldContext, int32 iconID, FIconData& out_iconData );

	/**
	 * Adds the authored icons, and those of all items that the schematics of the library's content root use, to the compiled list.
	 * It hides the icons of items that no longer exist, but removes none. Returns a report.
	 */
	UFUNCTION( BlueprintCallable, Category = "Icon Library" )
	FString CompileIconDatabase();
	/** Empties the compiled list, which breaks every saved reference to its icons. Returns what has happened. */
	UFUNCTION( BlueprintCallable, Category = "Icon Library" )
	FString ClearIconDatabase( FString password );

	/** The compiled list. */
	UPROPERTY( EditAnywhere, Category = "Icons" )
	TArray<FIconData> mIconData;

	// The authored lists, which are the input of CompileIconDatabase.
	UPROPERTY( EditAnywhere, Category = "Icons" )
	TArray<FIconData> mMonochromeIconData;

	UPROPERTY( EditAnywhere, Category = "Icons" )
	TArray<FIconData> mCustomIconData;

	UPROPERTY( EditAnywhere, Category = "Icons" )
	TArray<FIconData> mMaterialIconData;

	UPROPERTY( EditAnywhere, Category = "Icons" )
	TArray<FIconData> mMapStampIconData;

private:
	/** Adds the candidates whose images are new, refreshes the entries of the others, and returns how many were added. */
	int32 MergeIcons( const TArray<FIconData>& candidates, EIconType type, bool isAuthored );
	/** Hides the icons whose items cannot be loaded, and returns their number. */
	int32 HideStaleIcons();

	/** Guards ClearIconDatabase against being run by mistake. Case is ignored. */
	UPROPERTY( Config )
	FString mClearingPassword;
};
