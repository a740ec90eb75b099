/*
 * Keeps the stock of a resource node and lets players and other callers draw from it. Stock is
 * taken in ExtractResource: the hand-mining path checks authority and inventory space first and
 * then goes through it, and the follow-up work for radioactivity and dormancy is handed to
 * KRGameThread. Use and look-at events take no stock themselves, but start or stop the miner of a
 * locally controlled character. The use state chosen in UpdateUseState later selects the look-at
 * text, so both must know the same state classes.
 */
#include "Resources/KRResourceNode.h"

#include "Character/KRCharacterPlayer.h"
#include "Character/KRUseKey.h"
#include "CoreGlobals.h"
#include "Equipment/KRResourceMiner.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRGameThread.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerState.h"
#include "Progression/KRStatisticsSubsystem.h"
#include "World/KRRadiationSettings.h"
#include "World/KRRadioactivitySubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRResourceNode )

void AKRResourceNode::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// While the node is net dormant, a new value is not sent until FlushNetDormancy is called, so
	// code that changes the counter must also see to a flush.
	DOREPLIFETIME( AKRResourceNode, mResourcesLeft );
}

void AKRResourceNode::BeginPlay()
{
	Super::BeginPlay();
	mCanPlacePortableMiner = GetResourceForm() == EResourceForm::RF_SOLID;
	if( HasAuthority() )
	{
		// Only the server registers the emitter, and this follows the parent's BeginPlay.
		InitRadioactivity();
	}
}

void AKRResourceNode::InitResource( TSubclassOf<UKRResourceDescriptor> resourceClass, EResourceAmount amount, EResourcePurity purity )
{
	Super::InitResource( resourceClass );
	mPurity = purity;
	// The stock is drawn again only when the amount category changes. Calling this with the same
	// category keeps what is left, so it does not refill a partly mined node.
	if( mAmount != amount )
	{
		mAmount = amount;
		mResourcesLeft = GetRandomResourceAmount( amount );
		FlushNetDormancy();
	}
}

FInt32Interval AKRResourceNode::GetResourceAmount( EResourceAmount amount )
{
	// The infinite amount has no entry to look up and yields -1 to -1. For the others the enum
	// value is the array index, so the settings need an entry for each finite amount, in enum
	// order.
	return amount == EResourceAmount::RA_Infinite ? FInt32Interval( -1, -1 )
												  : GetDefault<UKRResourceSettings>()->mResourceAmount[ static_cast<int32>( amount ) ];
}

int32 AKRResourceNode::GetRandomResourceAmount( EResourceAmount amount ) { return DrawCount( GetResourceAmount( amount ) ); }

float AKRResourceNode::GetExtractionSpeedMultiplier() const
{
	// The purity value is a divisor, so a larger one slows extraction, and it must not be zero.
	// With a collect speed of 1 and a purity value of 2 the result is 0.5.
	return UKRResourceDescriptor::GetCollectSpeedMultiplier( mResourceClass )
		/ GetDefault<UKRResourceSettings>()->mPurityMultiplier[ static_cast<int32>( mPurity ) ];
}

int32 AKRResourceNode::ExtractResource( int32 amount )
{
	// What is handed out can differ from the request, so callers must work with the returned count
	// and not with the amount they asked for.
	const int32 Taken = GetAvailable( amount );
	if( mAmount != EResourceAmount::RA_Infinite )
	{
		mResourcesLeft -= Taken;
		// The follow-up is posted rather than done here, so this function itself changes nothing
		// but the counter. An infinite node has no follow-up, because its stock cannot run out.
		KRGameThread::Post( this, &AKRResourceNode::OnResourceExtracted );
	}
	return Taken;
}

void AKRResourceNode::OnResourceExtracted()
{
	UpdateRadioactivity();
	// Several extractions can land in one frame, and one flush covers them all. If three
	// follow-ups run in frame 500, the first stores 500 and flushes, and the other two find the
	// same number and skip it. The radioactivity check above still runs for each.
	if( HasAuthority() && mLastDormancyFlushFrame != GFrameCounter )
	{
		mLastDormancyFlushFrame = GFrameCounter;
		FlushNetDormancy();
	}
}

// Mining by hand

void AKRResourceNode::UpdateUseState_Implementation(
	AKRCharacterPlayer* byCharacter, const FVector& atLocation, UPrimitiveComponent* componentHit, FUseState& out_useState )
{
	if( !UKRResourceDescriptor::CanBeHandMined( GetResourceClass() ) )
	{
		out_useState.SetUseState( UKRUseState_NonConveyorResource::StaticClass() );
		return;
	}
	const UKRInventoryComponent* const Inventory = byCharacter ? byCharacter->GetInventory() : nullptr;
	// Space is tested for the yield of one extraction. Without a character or an inventory the
	// node does not count as full, so the state is valid.
	const bool IsFull = Inventory && !Inventory->HasEnoughSpaceForStack( FInventoryStack( GetNumResourcesPerExtract(), GetResourceClass() ) );
	out_useState.SetUseState( IsFull ? UKRUseState_NodeFullInventory::StaticClass() : UKRUseState_Valid::StaticClass() );
}

/** Returns the miner of a character that is controlled on this machine, or null. */
static AKRResourceMiner* FindLocalResourceMiner( const AKRCharacterPlayer* character )
{
	return character && character->IsLocallyControlled() ? character->GetActiveResourceMiner() : nullptr;
}

void AKRResourceNode::OnUse_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state )
{
	// Only the machine that controls the character finds a miner here, so the same event does
	// nothing elsewhere.
	if( AKRResourceMiner* const Miner = FindLocalResourceMiner( byCharacter ) )
	{
		Miner->AttemptAutoEquipAndStartMining( this );
	}
}

void AKRResourceNode::OnUseStop_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state )
{
	if( AKRResourceMiner* const Miner = FindLocalResourceMiner( byCharacter ) )
	{
		Miner->StopMiningIfNotToggleBased();
	}
}

void AKRResourceNode::StopIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state )
{
	// Looking away ends mining just as releasing the key does. Going through Execute_ also reaches
	// a Blueprint override of the stop event.
	Execute_OnUseStop( this, byCharacter, state );
}

void AKRResourceNode::ExtractResourceAndGiveToPlayer( AKRCharacterPlayer* player, int32 amount )
{
	UKRInventoryComponent* const Inventory = player ? player->GetInventory() : nullptr;
	const FInventoryStack Stack( GetAvailable( amount ), mResourceClass );
	// This is all or nothing: the whole stack must fit before any stock is taken, because items
	// extracted first would be lost if the inventory had no room. If GetAvailable answers 3 to a
	// request for 5, the space test, the extraction and the statistics all use 3.
	if( !HasAuthority() || !Inventory || !Stack.HasItems() || !Inventory->HasEnoughSpaceForStack( Stack ) )
	{
		return;
	}
	ExtractResource( Stack.NumItems );
	Inventory->AddStack( Stack );
	if( AKRStatisticsSubsystem* const Statistics = AKRStatisticsSubsystem::Get( GetWorld() ) )
	{
		Statistics->Stat_ItemsPickedUp( mResourceClass, player->GetPlayerState<AKRPlayerState>(), Stack.NumItems );
	}
}

// Texts

FText AKRResourceNode::GetLookAtDecription_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) const
{
	FFormatNamedArguments Arguments;
	// The argument names must match the placeholders in the localized patterns. A pattern may
	// leave some of them out, as Format ignores arguments it does not use.
	Arguments.Add( TEXT( "Key" ), KRUseKey::GetName( byCharacter ) );
	Arguments.Add( TEXT( "Ore" ), GetResourceName() );
	Arguments.Add( TEXT( "Purity" ), GetResoucePurityText() );
	return FText::Format( GetLookAtPattern( byCharacter, state ), Arguments );
}

FText AKRResourceNode::GetLookAtPattern( const AKRCharacterPlayer* byCharacter, const FUseState& state ) const
{
	// Equipment takes precedence: the first active piece with a text of its own wins, even over
	// the message about a full inventory.
	if( byCharacter )
	{
		for( const AKREquipment* const Equipment : byCharacter->GetActiveEquipments() )
		{
			if( Equipment && !Equipment->mEquipmentLookAtDescOverride.IsEmpty() )
			{
				return Equipment->mEquipmentLookAtDescOverride;
			}
		}
	}
	if( state.State == UKRUseState_NodeFullInventory::StaticClass() )
	{
		return LOCTABLE( "General_UI", "World/ResourceNode/NotEnoughSpace/Pattern" );
	}
	if( state.State == UKRUseState_NonConveyorResource::StaticClass() )
	{
		return LOCTABLE( "General_UI", "World/ResourceNode/LookAtDescription/Pattern" );
	}
	return LOCTABLE( "General_UI", "World/ResourceNode/LookAtDescription/Mine/Pattern" );
}

FText AKRResourceNode::GetResoucePurityText() const
{
	const FPurityTextPair* const Pair = mPurityTextArray.FindByPredicate( [ this ]( const FPurityTextPair& each ) { return each.Purity == mPurity; } );
	// A purity without a configured text shows its enum name, so the description has no gap.
	return Pair ? Pair->Text : FText::FromString( StaticEnum<EResourcePurity>()->GetNameStringByValue( static_cast<int64>( mPurity ) ) );
}

FText AKRResourceNode::GetResoucesLeftText() const
{
	return mAmount == EResourceAmount::RA_Infinite ? LOCTABLE( "General_UI", "World/ResourceNode/Amount/Infinite" )
												   : FText::FromString( FString::Printf( TEXT( "%i" ), mResourcesLeft ) );
}

// Radioactivity

bool AKRResourceNode::IsRadioactive( TSubclassOf<UKRResourceDescriptor> resourceClass )
{
	return resourceClass && UKRItemDescriptor::GetRadioactiveDecay( resourceClass ) > 0.0001f;
}

void AKRResourceNode::InitRadioactivity()
{
	AKRRadioactivitySubsystem* const Radioactivity = AKRRadioactivitySubsystem::Get( GetWorld() );
	if( Radioactivity && IsRadioactive( mResourceClass ) && HasAnyResources() )
	{
		// The strength follows purity and not the stock left, so it does not fade as the node is
		// mined. A purity missing from the map gives 0.
		const int32 Count = GetDefault<UKRRadiationSettings>()->mNodeRadiationPurityAmounts.FindRef( mPurity );
		// The node begins play again when its level is hidden and shown, and must not radiate twice then.
		Radioactivity->ClearEmitters( this );
		Radioactivity->SetEmitter( this, GetRootComponent(), FVector::ZeroVector, mResourceClass, Count, INDEX_NONE );
	}
}

void AKRResourceNode::UpdateRadioactivity()
{
	AKRRadioactivitySubsystem* const Radioactivity = AKRRadioactivitySubsystem::Get( GetWorld() );
	// While stock remains this changes nothing. The source goes only when the node has run dry.
	if( Radioactivity && IsRadioactive( mResourceClass ) && !HasAnyResources() )
	{
		Radioactivity->RemoveSource( this );
	}
}
