/*
 * Carries a hard drive from completed research to a claimed schematic.
 * ProcessCompletedHardDriveResearch turns a finished research entry into an unclaimed drive, which
 * can then be rerolled and is claimed for one of its offers. Decisions are made with authority,
 * and a client passes reroll and claim requests on through its controller's remote call object.
 * The NetMulticast handlers then apply the result to mUnclaimedHardDriveData on each machine that
 * runs them. A schematic on offer anywhere is withheld from other draws, so mCanRerollHardDrives
 * has to be refreshed when drives come or go.
 */
#include "Progression/KRResearchManager.h"

#include "Character/KRCharacterPlayer.h"
#include "Inventory/KRInventoryComponent.h"
#include "Inventory/KRItemPickup_Spawnable.h"
#include "KRTelemetryEvent.h"
#include "Player/KRPlayerController.h"
#include "Progression/ClassLists.h"
#include "Progression/KRHardDrive.h"
#include "Progression/KRHardDriveSettings.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRResearchSettings.h"
#include "Progression/KRSchematicManager.h"
#include "Progression/KRUnlockTypes.h"

namespace
{
	int32 GetNumOffersPerHardDrive() { return GetDefault<UKRResearchSettings>()->mNumSchematicsPerHardDrive; }

	/** Moves up to count schematics, drawn at random, from the pool to the end of out_offers. */
	void DrawOffers( TArray<TSubclassOf<UKRSchematic>>& pool, int32 count, TArray<TSubclassOf<UKRSchematic>>& out_offers )
	{
		// Drawing is without replacement, so a pool of 3 with a count of 5 yields 3 offers. A
		// count of zero or less draws nothing, which both callers below depend on.
		for( int32 NumDrawn = 0; NumDrawn < count && !pool.IsEmpty(); ++NumDrawn )
		{
			const int32 Index = FMath::RandHelper( pool.Num() );
			out_offers.Add( pool[ Index ] );
			pool.RemoveAt( Index );
		}
	}

	/** Returns the valid recipes that an offered schematic unlocks. */
	TArray<TSubclassOf<UKRRecipe>> GetRecipesOfOffer( TSubclassOf<UKRSchematic> offer )
	{
		TArray<TSubclassOf<UKRRecipe>> Recipes;
		if( offer )
		{
			for( const UKRUnlockRecipe* const Unlock : UKRSchematic::GetUnlocksOfClass<UKRUnlockRecipe>( offer ) )
			{
				Recipes.Append( Unlock->GetRecipesToUnlock() );
			}
		}
		KRClassLists::RemoveMissing( Recipes );
		return Recipes;
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Drawing offers

bool AKRResearchManager::GetAvailableAlternateSchematics(
	TArray<TSubclassOf<UKRSchematic>> exclude, int32 count, TArray<TSubclassOf<UKRSchematic>>& out_schematics ) const
{
	const AKRSchematicManager* const Schematics = AKRSchematicManager::Get( GetWorld() );
	if( !Schematics )
	{
		return false;
	}
	// Schematics already on offer in unclaimed drives, completed research or ongoing research are
	// withheld, so that two drives do not offer the same one. The exclude list is taken by value
	// because it is cut down and used as a second pool further on.
	TSet<TSubclassOf<UKRSchematic>> Withheld( exclude );
	for( const FHardDriveData& Data : mUnclaimedHardDriveData )
	{
		Withheld.Append( Data.PendingRewards );
	}
	for( const FResearchData& Research : mCompletedResearch )
	{
		Withheld.Append( Research.PendingRewards );
	}
	for( const FResearchTime& Research : mOngoingResearch )
	{
		Withheld.Append( Research.ResearchData.PendingRewards );
	}

	TArray<TSubclassOf<UKRSchematic>> Pool;
	Schematics->GetAvailableNonPurchasedSchematicsOfTypes( { ESchematicType::EST_Alternate }, Pool );
	Pool.RemoveAll( [ & ]( TSubclassOf<UKRSchematic> schematic ) { return Withheld.Contains( schematic ); } );
	// The result says whether at least one new schematic exists, whatever the count. On false,
	// out_schematics is left as it was.
	if( Pool.IsEmpty() )
	{
		return false;
	}
	DrawOffers( Pool, count, out_schematics );

	// When new schematics run short, the excluded ones fill the gap. With a count of 3, one
	// schematic in the pool and A and B excluded, the first draw adds the new one and the second
	// adds A and B. Without an exclude list the result is just shorter. Entries that the caller
	// left in out_schematics count towards the total.
	exclude.RemoveAll( [ & ]( TSubclassOf<UKRSchematic> schematic ) { return out_schematics.Contains( schematic ); } );
	DrawOffers( exclude, count - out_schematics.Num(), out_schematics );
	return true;
}

// Caches one answer for all drives. No drive's offers need to be excluded here, because those of
// every unclaimed drive are withheld anyway; excluding them in a real reroll only supplies the
// fillers.
void AKRResearchManager::UpdateCanRerollHardDrive( TSubclassOf<UKRSchematic> dummySchematic )
{
	// Drawing no offers gives the same answer, and keeps purchases from using up random numbers.
	TArray<TSubclassOf<UKRSchematic>> NoOffers;
	mCanRerollHardDrives = GetAvailableAlternateSchematics( {}, 0, NoOffers );
}

void AKRResearchManager::GeneratePendingReward( AKRPlayerController* controller, FResearchData& researchData )
{
	// The controller is tested last so that offers are drawn even without one. Only the fallback
	// item, given when there is nothing new to offer, needs a player.
	if( UKRSchematic::GetType( researchData.Schematic ) == ESchematicType::EST_HardDrive
		&& !GetAvailableAlternateSchematics( {}, GetNumOffersPerHardDrive(), researchData.PendingRewards ) && controller )
	{
		GiveHardDriveToPlayer( Cast<AKRCharacterPlayer>( controller->GetPawn() ) );
	}
}

// Gives the fallback item from the hard drive settings. It is all or nothing: unless the whole
// stack fits in the inventory, the whole stack is dropped in the world. A null character, such as
// from a controller without a matching pawn, gets nothing.
void AKRResearchManager::GiveHardDriveToPlayer( AKRCharacterPlayer* character )
{
	if( !character )
	{
		return;
	}
	const FItemAmount Fallback = UKRHardDriveSettings::GetChecked().GetFallbackReturnItem();
	const TArray<FInventoryStack> Stacks = { FInventoryStack( Fallback.Amount, Fallback.ItemClass ) };
	UKRInventoryComponent* const Inventory = character->GetInventory();
	if( Inventory && Inventory->HasEnoughSpaceForStacks( Stacks ) )
	{
		Inventory->AddStacks( Stacks );
	}
	else
	{
		TArray<AKRItemPickup_Spawnable*> Drops;
		AKRItemPickup_Spawnable::CreateItemDropsInCylinder( GetWorld(), Stacks, character->GetInventoryDropLocation(), 1.f, {}, Drops );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The unclaimed hard drives

void AKRResearchManager::ProcessCompletedHardDriveResearch()
{
	// Only the first completed hard drive is handled per call, so several of them need several
	// calls.
	const int32 Index = mCompletedResearch.IndexOfByPredicate(
		[]( const FResearchData& research ) { return UKRSchematic::GetType( research.Schematic ) == ESchematicType::EST_HardDrive; } );
	if( Index == INDEX_NONE )
	{
		return;
	}
	// The research goes first, so that a listener of the multicast cannot claim it a second time.
	const TArray<TSubclassOf<UKRSchematic>> Offers = mCompletedResearch[ Index ].PendingRewards;
	// Offers has to be a copy, as the entry it came from is destroyed here. The last entry moves
	// into the gap, so the order of mCompletedResearch is not kept.
	mCompletedResearch.RemoveAtSwap( Index );
	// The counter is raised before use: if the last ID was 4, this drive gets 5. The ID is what
	// ties the drive together across machines.
	NetMulticast_AddHardDrive( ++mLastUsedHardDriveID, Offers );
	UpdateCanRerollHardDrive( nullptr );
}

// Adds only the data. The UKRHardDrive object is made later, on the machine that asks for it
// through GetUnclaimedHardDrives.
void AKRResearchManager::NetMulticast_AddHardDrive_Implementation( int32 hardDriveID, const TArray<TSubclassOf<UKRSchematic>>& schematics )
{
	FHardDriveData& Data = mUnclaimedHardDriveData.AddDefaulted_GetRef();
	Data.HardDriveID = hardDriveID;
	Data.PendingRewards = schematics;
	OnUnclaimedHardDrivesUpdated.Broadcast();
}

// INDEX_NONE never matches, even if an entry holds it. The pointer leads into the array, so it
// must not be kept across an addition or removal.
const FHardDriveData* AKRResearchManager::FindHardDrive( int32 hardDriveID ) const
{
	return mUnclaimedHardDriveData.FindByPredicate(
		[ hardDriveID ]( const FHardDriveData& data ) { return hardDriveID != INDEX_NONE && data.HardDriveID == hardDriveID; } );
}

// Creates each drive object on first request and returns the same one afterwards. Listeners bound
// to its delegates therefore stay connected, and ClaimHardDrive can compare pointers.
void AKRResearchManager::GetUnclaimedHardDrives( TArray<UKRHardDrive*>& out_hardDrives )
{
	for( FHardDriveData& Data : mUnclaimedHardDriveData )
	{
		if( !Data.HardDrive )
		{
			Data.HardDrive = AddHardDriveObject( Data.HardDriveID );
		}
		out_hardDrives.Add( Data.HardDrive );
	}
}

UKRHardDrive* AKRResearchManager::AddHardDriveObject( int32 hardDriveID )
{
	// The name comes from the ID, for example HardDrive_5. IDs must stay unique, because NewObject
	// with a name already taken under the same outer would replace the existing object.
	UKRHardDrive* const HardDrive = NewObject<UKRHardDrive>( this, FName( *FString::Printf( TEXT( "HardDrive_%d" ), hardDriveID ) ) );
	HardDrive->mHardDriveID = hardDriveID;
	return HardDrive;
}

void AKRResearchManager::GetPendingRewardsForHardDrive( int32 hardDriveID, TArray<TSubclassOf<UKRSchematic>>& out_schematics ) const
{
	if( const FHardDriveData* const Data = FindHardDrive( hardDriveID ) )
	{
		out_schematics.Append( Data->PendingRewards );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Rerolling

bool AKRResearchManager::HasRerollsLeftForHardDrive( int32 hardDriveID ) const
{
	const FHardDriveData* const Data = FindHardDrive( hardDriveID );
	// With a limit of 1, a fresh drive passes as 0 < 1 and is refused after one reroll as 1 < 1
	// fails. An unknown ID has no rerolls.
	return Data && Data->PendingRewardsRerollsExecuted < GetDefault<UKRResearchSettings>()->mNumRerollsPerHardDrive;
}

void AKRResearchManager::RerollHardDriveRewards( AKRPlayerController* controller, int32 hardDriveID )
{
	if( !controller )
	{
		return;
	}
	if( !HasAuthority() )
	{
		if( UKRResearchManagerRemoteCallObject* const RemoteCalls = controller->GetRemoteCallObjectOfClass<UKRResearchManagerRemoteCallObject>() )
		{
			RemoteCalls->Server_RerollHardDriveRewards( controller, hardDriveID );
		}
		return;
	}
	TArray<TSubclassOf<UKRSchematic>> Offers;
	// The first test also proves that the drive exists, which makes it valid to dereference
	// FindHardDrive in the last one. The current offers are passed as the exclude list, so they
	// come back only where new schematics run short.
	if( HasRerollsLeftForHardDrive( hardDriveID ) && mCanRerollHardDrives
		&& GetAvailableAlternateSchematics( FindHardDrive( hardDriveID )->PendingRewards, GetNumOffersPerHardDrive(), Offers ) )
	{
		NetMulticast_RerollHardDrive( hardDriveID, Offers );
	}
}

void AKRResearchManager::NetMulticast_RerollHardDrive_Implementation( int32 hardDriveID, const TArray<TSubclassOf<UKRSchematic>>& newSchematics )
{
	FHardDriveData* const Data = FindHardDrive( hardDriveID );
	if( !Data )
	{
		return;
	}
	// The count is not sent along; each machine raises its own, in step with replacing the offers.
	++Data->PendingRewardsRerollsExecuted;
	Data->PendingRewards = newSchematics;
	if( Data->HardDrive )
	{
		Data->HardDrive->mOnSchematicsGenerated.Broadcast( newSchematics );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Claiming

void AKRResearchManager::ClaimHardDrive( AKRPlayerController* controller, UKRHardDrive* hardDrive, TSubclassOf<UKRSchematic> schematic )
{
	if( !controller || !hardDrive || !schematic )
	{
		return;
	}
	const FHardDriveData* const Data = FindHardDrive( hardDrive->GetHardDriveID() );
	// An ID match is not enough: the object must be the very one stored in the entry. A claimed
	// drive has no entry left, so an object kept by the UI ends up here.
	if( !Data || Data->HardDrive != hardDrive )
	{
		UE_LOG( LogGame, Error, TEXT( "HardDrive was already claimed" ) );
		return;
	}
	if( HasAuthority() )
	{
		Internal_ClaimHardDrive( controller, Data->HardDriveID, Data->PendingRewards, schematic );
	}
	else if( UKRResearchManagerRemoteCallObject* const RemoteCalls = controller->GetRemoteCallObjectOfClass<UKRResearchManagerRemoteCallObject>() )
	{
		RemoteCalls->Server_ClaimHardDrive( controller, Data->HardDriveID, Data->PendingRewards, schematic );
	}
}

void AKRResearchManager::Internal_ClaimHardDrive(
	AKRPlayerController* controller, int32 hardDriveID, const TArray<TSubclassOf<UKRSchematic>>& schematics, TSubclassOf<UKRSchematic> chosenSchematic )
{
	// The choice is checked against the offers stored for this drive. An unknown or already
	// claimed ID leaves Offers empty, so it is refused in the same way as a schematic that was not
	// offered.
	TArray<TSubclassOf<UKRSchematic>> Offers;
	GetPendingRewardsForHardDrive( hardDriveID, Offers );
	AKRSchematicManager* const Schematics = AKRSchematicManager::Get( GetWorld() );
	if( !HasAuthority() || !Schematics || !controller || !chosenSchematic || !Offers.Contains( chosenSchematic ) )
	{
		return;
	}
	Schematics->GiveAccessToSchematic( chosenSchematic, Cast<AKRCharacterPlayer>( controller->GetPawn() ) );
	SubmitResearchCompletedTelemetry( Offers, chosenSchematic );
	NetMulticast_ClaimHardDrive( hardDriveID, chosenSchematic );

	// The rejected offers are free again only now that the drive is gone.
	UpdateCanRerollHardDrive( nullptr );
}

void AKRResearchManager::NetMulticast_ClaimHardDrive_Implementation( int32 hardDriveID, TSubclassOf<UKRSchematic> schematic )
{
	// Listeners are told before the entry is removed, because Data points into the array and is
	// invalid after RemoveAll. Machines that never asked for the drive object have nobody to tell.
	if( const FHardDriveData* const Data = FindHardDrive( hardDriveID ); Data && Data->HardDrive )
	{
		Data->HardDrive->mOnSchematicClaimed.Broadcast( schematic );
	}
	mUnclaimedHardDriveData.RemoveAll( [ hardDriveID ]( const FHardDriveData& data ) { return data.HardDriveID == hardDriveID; } );
}

void AKRResearchManager::SubmitResearchCompletedTelemetry(
	const TArray<TSubclassOf<UKRSchematic>>& schematics, TSubclassOf<UKRSchematic> chosenSchematic ) const
{
	// Sorts the recipes by choice. If chosen A unlocks R1, which makes P1 and P2, and rejected B
	// unlocks R2, the event carries R1, then P1,P2, then R2. Offers that unlock no recipe leave no
	// trace, and repeated products are not merged.
	TArray<FString> RecipeIds, ProductTypes, RejectedOptions;
	for( const TSubclassOf<UKRSchematic> Offer : schematics )
	{
		for( const TSubclassOf<UKRRecipe> Recipe : GetRecipesOfOffer( Offer ) )
		{
			if( Offer != chosenSchematic )
			{
				RejectedOptions.Add( Recipe->GetName() );
				continue;
			}
			RecipeIds.Add( Recipe->GetName() );
			for( const FItemAmount& Product : UKRRecipe::GetProducts( Recipe ) )
			{
				ProductTypes.Add( GetNameSafe( Product.ItemClass.Get() ) );
			}
		}
	}
	SubmitTelemetryEvent( GetWorld(), TEXT( "ar_chosen" ),
		[ & ]( UDJSONObject& event )
		{
			event.AddStringField( TEXT( "recipe_ids" ), FString::Join( RecipeIds, TEXT( "," ) ) );
			event.AddStringField( TEXT( "ar_types" ), FString::Join( ProductTypes, TEXT( "," ) ) );
			event.AddStringField( TEXT( "rejected_options" ), FString::Join( RejectedOptions, TEXT( "," ) ) );
		} );
}
