/*
 * Shows the item that is being researched as a mesh on the machine. The server listens to the
 * research manager, takes the mesh from the cost of the schematic and stores it in a replicated
 * property; OnRep_ResearchMesh then applies it to the mesh component. Each setter of a replicated
 * property flushes the owner's dormancy before it writes.
 */
#include "Progression/KRResearchMachine.h"

#include "Character/KRCharacterPlayer.h"
#include "Components/StaticMeshComponent.h"
#include "Curves/CurveFloat.h"
#include "Engine/StaticMesh.h"
#include "KRWhenReady.h"
#include "Net/UnrealNetwork.h"
#include "Progression/KRResearchManager.h"
#include "Progression/KRResearchRecipe.h"
#include "Progression/KRSchematic.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRResearchMachine )

UKRResearchMachine::UKRResearchMachine() { SetIsReplicatedByDefault( true ); }

void UKRResearchMachine::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( UKRResearchMachine, mCurrentResearchRecipe );
	DOREPLIFETIME( UKRResearchMachine, mPlayerUsingMachine );
	DOREPLIFETIME( UKRResearchMachine, mResearchingMesh );
}

void UKRResearchMachine::BeginPlay()
{
	Super::BeginPlay();

	UKRWhenReady::Call( this,
		[ this ]( AKRResearchManager& research )
		{
			research.ResearchStartedDelegate.AddUniqueDynamic( this, &UKRResearchMachine::OnResearchStarted );
			research.ResearchCompletedDelegate.AddUniqueDynamic( this, &UKRResearchMachine::OnResearchConcluded );
			// Catches up with research that began before the delegates were bound, or that a load
			// resumed without a start event. If nothing is running, the schematic is null and
			// OnResearchStarted returns.
			OnResearchStarted( research.GetResearchBeingConducted() );
		} );
}

void UKRResearchMachine::EndPlay( const EEndPlayReason::Type endPlayReason )
{
	// The manager may already be gone when the world is torn down.
	if( AKRResearchManager* const Manager = AKRResearchManager::Get( GetWorld() ) )
	{
		Manager->ResearchStartedDelegate.RemoveAll( this );
		Manager->ResearchCompletedDelegate.RemoveAll( this );
	}
	Super::EndPlay( endPlayReason );
}

void UKRResearchMachine::SetResearchRecipe( TSubclassOf<UKRResearchRecipe> researchRecipe )
{
	FlushOwnerDormancy();
	mCurrentResearchRecipe = researchRecipe.Get();
}

void UKRResearchMachine::SetMachineUser( AKRCharacterPlayer* player )
{
	FlushOwnerDormancy();
	mPlayerUsingMachine = player;
}

void UKRResearchMachine::SetResearchMeshComponent( UStaticMeshComponent* staticMeshComponent ) { mResearchingMeshComponent = staticMeshComponent; }

void UKRResearchMachine::SetResearchMeshCurveScale( UCurveFloat* curveScale ) { mItemScaleCurve = curveScale; }

bool UKRResearchMachine::IsResearchBeingConducted() const
{
	const AKRResearchManager* const Manager = AKRResearchManager::Get( GetWorld() );
	return Manager && Manager->IsAnyResearchBeingConducted();
}

void UKRResearchMachine::OnResearchStarted( TSubclassOf<UKRSchematic> schematic )
{
	if( !schematic || !GetOwner()->HasAuthority() )
	{
		return;
	}
	// The first item of the cost stands for the whole research. A schematic without a cost leaves
	// the mesh as it is.
	if( const TArray<FItemAmount> Cost = UKRSchematic::GetCost( schematic ); !Cost.IsEmpty() )
	{
		SetResearchingMesh( UKRItemDescriptor::GetItemMesh( Cost[ 0 ].ItemClass ) );
	}
}

void UKRResearchMachine::OnResearchConcluded( TSubclassOf<UKRSchematic> schematic )
{
	if( GetOwner()->HasAuthority() )
	{
		SetResearchingMesh( nullptr );
	}
}

void UKRResearchMachine::SetResearchingMesh( UStaticMesh* mesh )
{
	FlushOwnerDormancy();
	mResearchingMesh = mesh;
	// Called by hand because a change made in C++ does not trigger the notification on the server
	// itself.
	OnRep_ResearchMesh();
}

void UKRResearchMachine::FlushOwnerDormancy()
{
	// A dormant actor does not replicate its changes, so without the flush a new value could stay
	// on the server.
	if( AActor* const Building = GetOwner() )
	{
		Building->FlushNetDormancy();
	}
}

void UKRResearchMachine::OnRep_ResearchMesh()
{
	if( !mResearchingMeshComponent )
	{
		return;
	}
	if( mResearchingMesh && mItemScaleCurve )
	{
		// The curve turns the radius of the mesh's bounds into a percentage: a value of 50 gives a
		// scale of 0.5. Zero or less falls back to full size, which also avoids a scale that would
		// make the mesh vanish or mirror it.
		const float Percent = mItemScaleCurve->GetFloatValue( static_cast<float>( mResearchingMesh->GetBounds().SphereRadius ) );
		mResearchingMeshComponent->SetRelativeScale3D( FVector( Percent > 0.f ? Percent / 100.f : 1.f ) );
	}
	mResearchingMeshComponent->SetStaticMesh( mResearchingMesh );
	// A null mesh hides the component, and the second argument passes the visibility on to its
	// children.
	mResearchingMeshComponent->SetVisibility( mResearchingMesh != nullptr, true );
}
