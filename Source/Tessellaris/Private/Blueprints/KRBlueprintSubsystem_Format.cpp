// The bytes of blueprint files. All of them may come from outside.

#include "Blueprints/KRBlueprintSubsystem.h"
#include "Progression/KRRecipe.h"
#include "Save/KRArchiveCount.h"
#include "Save/KRCustomVersions.h"
#include "Save/KRSaveArchiveProxies.h"
#include "Serialization/ObjectAndNameAsStringProxyArchive.h"

namespace
{
	// A higher version only adds fields, so a header of version 1 has a cost but no recipes. A new
	// field needs its own constant, and LatestHeaderVersion must become that constant.
	constexpr int32 VersionWithCost = 1;
	constexpr int32 VersionWithRecipes = 2;
	constexpr int32 LatestHeaderVersion = VersionWithRecipes;

	constexpr int32 ConfigVersionWithOldText = 1; // Only this version has it.
	constexpr int32 ConfigVersionWithIconLibrary = 3;

	constexpr int32 SmallestDimension = 4;

	/** The fewest bytes that a stored FObjectReferenceDisc takes: two empty strings. */
	constexpr int32 MinBytesOfReference = 2 * sizeof( int32 );

	/** Returns null if the class no longer exists, or is of another kind. */
	template<class T> TSubclassOf<T> LoadReferencedClass( const FObjectReferenceDisc& reference )
	{
		FObjectBaseSaveHeader Header;
		Header.ClassName = reference.PathName;
		UClass* const Class = reference.IsNullptr() ? nullptr : Header.ResolveClass();
		return Class && Class->IsChildOf<T>() ? Class : nullptr;
	}

	/** Serializes an array whose elements take at least minBytesEach bytes. */
	template<class T> void SerializeArray( FArchive& ar, TArray<T>& list, int32 minBytesEach, void ( *serializeElement )( FArchive&, T& ) )
	{
		int32 Num = list.Num();
		ar << Num;
		if( ar.IsLoading() )
		{
			list.Reset();
			// The count from the file is checked against the element size before SetNum allocates
			// for it. A refused count leaves an empty list, and the loop then reads nothing,
			// because it runs to list.Num() and not to Num.
			list.SetNum( CheckArchiveCount( ar, Num, minBytesEach ) ? Num : 0 );
		}
		for( int32 Index = 0; Index < list.Num() && !ar.IsError(); ++Index )
		{
			serializeElement( ar, list[ Index ] );
		}
	}
}

bool FBlueprintItemAmount::Serialize( FArchive& ar )
{
	FObjectReferenceDisc Reference( ItemClass );
	ar << Reference << Amount;
	if( ar.IsLoading() )
	{
		ItemClass = LoadReferencedClass<UKRItemDescriptor>( Reference );
		// A class that is gone leaves ItemClass null without making the call fail, and a negative
		// amount such as -5 becomes 0.
		Amount = FMath::Max( Amount, 0 );
	}
	return !ar.IsError();
}

bool AKRBlueprintSubsystem::SerializeBlueprintHeader( FArchive& ar, FBlueprintHeader& header )
{
	int32 Version = LatestHeaderVersion;
	ar << Version << header.SaveVersion << header.BuildVersion;
	// Checked before the fields whose presence depends on the version. With LatestHeaderVersion at
	// 2, a header of version 3 or -1 ends here.
	if( ar.IsLoading() && ( Version < 0 || Version > LatestHeaderVersion || header.SaveVersion < 0 || header.SaveVersion > FSaveCustomVersion::LatestVersion ) )
	{
		ar.SetError(); // What follows is not known.
		return false;
	}

	FIntVector& Dimensions = header.Dimensions;
	ar << Dimensions.X << Dimensions.Y << Dimensions.Z;
	// One axis below 4 replaces all three, so 10 x 2 x 10 becomes 4 x 4 x 4.
	if( Dimensions.GetMin() < SmallestDimension )
	{
		Dimensions = FIntVector( SmallestDimension );
	}

	if( Version >= VersionWithCost )
	{
		SerializeArray<FBlueprintItemAmount>(
			ar, header.Cost, MinBytesOfReference + sizeof( int32 ), []( FArchive& archive, FBlueprintItemAmount& amount ) { amount.Serialize( archive ); } );
	}
	if( Version >= VersionWithRecipes )
	{
		SerializeArray<FObjectReferenceDisc>(
			ar, header.RecipeRefs, MinBytesOfReference, []( FArchive& archive, FObjectReferenceDisc& reference ) { archive << reference; } );
	}
	if( ar.IsLoading() )
	{
		// Recipes is derived from RecipeRefs and leaves out classes that no longer resolve, so an
		// index into one list is not valid for the other. RecipeRefs keeps the unresolved
		// references, and saving this header writes them again.
		header.Recipes.Reset();
		for( const FObjectReferenceDisc& Reference : header.RecipeRefs )
		{
			if( const TSubclassOf<UKRRecipe> Recipe = LoadReferencedClass<UKRRecipe>( Reference ) )
			{
				header.Recipes.Add( Recipe );
			}
		}
	}
	return !ar.IsError();
}

bool AKRBlueprintSubsystem::SerializeBlueprintConfig( FArchive& ar, FBlueprintRecord& record )
{
	FObjectAndNameAsStringProxyArchive Proxy( ar, true );
	if( ar.IsSaving() )
	{
		record.ConfigVersion = FBlueprintRecord::LatestConfigVersion;
	}
	Proxy << record.ConfigVersion;
	// A negative version ends the reading early. The other fields keep the values that the caller
	// gave, and the result is still true if the archive has no error.
	if( record.ConfigVersion < 0 )
	{
		return !ar.IsError();
	}

	Proxy << record.BlueprintDescription << record.IconID.IconID;
	Proxy << record.Color.R << record.Color.G << record.Color.B << record.Color.A;
	if( record.ConfigVersion == ConfigVersionWithOldText )
	{
		FString OldText;
		Proxy << OldText;
	}
	if( record.ConfigVersion >= ConfigVersionWithIconLibrary )
	{
		Proxy << record.IconID.IconLibrary;
	}
	return !ar.IsError();
}
