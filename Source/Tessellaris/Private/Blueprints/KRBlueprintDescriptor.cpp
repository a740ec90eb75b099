/*
 * Carries what the menu shows of a blueprint, and converts it from and to the stored record.
 * InitializeData fills the fields, UpdateData does the same and then announces the change, and
 * GetDescriptorAsRecord goes the opposite way. Size and cost come separately from the blueprint
 * header.
 */
#include "Blueprints/KRBlueprintDescriptor.h"

#include "Blueprints/KRBlueprintSubsystem.h"
#include "Engine/Texture2D.h"
#include "KRLogCategories.h"
#include "Map/KRIconDatabaseSubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBlueprintDescriptor )

void UKRBlueprintDescriptor::InitializeData( const FBlueprintRecord& record )
{
	// If only the case of the letters differs, the name stays as it is, because the files are not renamed either.
	if( !HasName( record.BlueprintName ) )
	{
		mDisplayName = FText::FromString( record.BlueprintName );
	}
	mDescription = FText::FromString( record.BlueprintDescription );
	mColor = record.Color;
	if( const AKRIconDatabaseSubsystem* const Icons = AKRIconDatabaseSubsystem::Get( this ) )
	{
		// The record holds a persistent icon ID, while mIconID is a local one. A record without an
		// icon skips the conversion and keeps INDEX_NONE.
		const bool HasIcon = record.IconID.IconID != INDEX_NONE;
		mIconID = HasIcon ? Icons->ResolvePersistentGlobalIconId( record.IconID ) : INDEX_NONE;
		mSmallIcon = Cast<UTexture2D>( Icons->GetIconTextureFromIconID( mIconID ) );
		mPersistentBigIcon = mSmallIcon;
	}
}

void UKRBlueprintDescriptor::UpdateData( const FBlueprintRecord& record )
{
	// The fields are filled before the notification, so that whoever reacts to it reads the new
	// values.
	InitializeData( record );
	if( AKRBlueprintSubsystem* const Blueprints = AKRBlueprintSubsystem::Get( this ) )
	{
		Blueprints->NotifyBlueprintDescriptorUpdated( this );
	}
}

void UKRBlueprintDescriptor::InitializeHeaderInfo( const FBlueprintHeader& header )
{
	mDimensions = header.Dimensions;
	// Reset empties the list but keeps its memory, so calling this again replaces the cost instead
	// of adding to it.
	mCost.Reset( header.Cost.Num() );
	for( const FBlueprintItemAmount& Amount : header.Cost )
	{
		// An item that the game no longer has can neither be paid nor refunded.
		if( Amount.ItemClass )
		{
			mCost.Add( Amount.ToItemAmount() );
		}
	}
}

FBlueprintRecord UKRBlueprintDescriptor::GetDescriptorAsRecord() const
{
	FBlueprintRecord Record;
	Record.BlueprintName = mDisplayName.ToString();
	Record.BlueprintDescription = mDescription.ToString();
	Record.Color = mColor;
	if( const AKRIconDatabaseSubsystem* const Icons = AKRIconDatabaseSubsystem::Get( this ) )
	{
		// Turns the local ID back into the persistent form. Without the icon subsystem the record
		// keeps its default icon.
		Record.IconID = Icons->ResolveLocalIconId( mIconID );
	}
	return Record;
}

// Works as a filter: hands the descriptor back if its recipe requirements are met, otherwise logs
// and returns null. A null descriptor takes the same way out.
UKRBlueprintDescriptor* UKRBlueprintDescriptor::RequireBuildable( UKRBlueprintDescriptor* descriptor )
{
	if( descriptor && descriptor->mRecipeRequirementsAreMet )
	{
		return descriptor;
	}
	UE_LOG( LogGame, Warning, TEXT( "Cannot load blueprint, missing Recipe Requirements!" ) );
	return nullptr;
}
