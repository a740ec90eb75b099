#include "Resources/KRResourceNode.h"

#include "Character/KRCharacterPlayer.h"
#include "CoreGlobals.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRGameThread.h"
#include "Net/UnrealNetwork.h"
#include "Player/KRPlayerState.h"
#include "Progression/KRStatisticsSubsystem.h"
#include "World/KRRadiationSettings.h"
#include "World/KRRadioactivitySubsystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRResourceNode)

void AKRResourceNode::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRResourceNode, mResourcesLeft );
}

void AKRResourceNode::BeginPlay()
{
	Super::BeginPlay();
	mCanPlacePortableMiner = mResourceClass && GetResourceForm() == EResourceForm::RF_SOLID;
	if( HasAuthority() )
	{
		InitRadioactivity();
	}
}

void AKRResourceNode::InitResource( TSubclassOf<UKRResourceDescriptor> resourceClass, EResourceAmount amount, EResourcePurity purity )
{
	Super::InitResource( resourceClass );
	mPurity = purity;
	if( mAmount != amount )
	{
		mAmount = amount;
		mResourcesLeft = GetRandomResourceAmount( amount );
	}
}

FInt32Interval AKRResourceNode::GetResourceAmount( EResourceAmount amount )
{
	return amount == EResourceAmount::RA_Infinite ? FInt32Interval( -1, -1 )
												  : GetDefault<UKRResourceSettings>()->mResourceAmount[ static_cast<int32>( amount ) ];
}

int32 AKRResourceNode::GetRandomResourceAmount( EResourceAmount amount )
{
	const FInt32Interval Range = GetResourceAmount( amount );
	return FMath::RandRange( Range.Min, FMath::Max( Range.Min, Range.Max ) );
}

float AKRResourceNode::GetExtractionSpeedMultiplier() const
{
	return UKRResourceDescriptor::GetCollectSpeedMultiplier( mResourceClass )
		/ GetDefault<UKRResourceSettings>()->mPurityMultiplier[ static_cast<int32>( mPurity ) ];
}

int32 AKRResourceNode::ExtractResource( int32 amount )
{
	const int32 Taken = GetAvailable( amount );
	if( mAmount != EResourceAmount::RA_Infinite )
	{
		mResourcesLeft -= Taken;
		KRGameThread::Post( this, &AKRResourceNode::OnResourceExtracted );
	}
	return Taken;
}

void AKRResourceNode::OnResourceExtracted()
{
	UpdateRadioactivity();
	if( HasAuthority() && mLastDormancyFlushFrame != GFrameCounter )
	{
		mLastDormancyFlushFrame = GFrameCounter;
		FlushNetDormancy();
	}
}

void AKRResourceNode::ExtractResourceAndGiveToPlayer( AKRCharacterPlayer* player, int32 amount )
{
	UKRInventoryComponent* const Inventory = player ? player->GetInventory() : nullptr;
	const FInventoryStack Stack( GetAvailable( amount ), mResourceClass );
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

void AKRResourceNode::InitRadioactivity()
{
	AKRRadioactivitySubsystem* const Radioactivity = AKRRadioactivitySubsystem::Get( GetWorld() );
	if( Radioactivity && IsRadioactive() && HasAnyResources() )
	{
		const int32 Count = GetDefault<UKRRadiationSettings>()->mNodeRadiationPurityAmounts.FindRef( mPurity );
		Radioactivity->SetEmitter( this, GetRootComponent(), FVector::ZeroVector, mResourceClass, Count, INDEX_NONE );
	}
}

void AKRResourceNode::UpdateRadioactivity()
{
	AKRRadioactivitySubsystem* const Radioactivity = AKRRadioactivitySubsystem::Get( GetWorld() );
	if( Radioactivity && IsRadioactive() && !HasAnyResources() )
	{
		Radioactivity->RemoveEmitter( this, INDEX_NONE );
	}
}
