/*
 * Draws a sign pole in one of two ways: as a lightweight instance whose mesh is chosen by height,
 * or through a mesh proxy with a plain mesh. BeginPlay picks the way from the descriptor the pole
 * was built with. SetPoleScale stores the scale and applies it to whichever form exists, but waits
 * while the build effect is playing. Scaling affects only the width and depth, never the height.
 */
#include "Buildables/KRBuildableSignSupport.h"

#include "Buildables/KRPipeSupportMesh.h"
#include "Engine/StaticMesh.h"
#include "Hologram/KRSignPoleHologram.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildableSignSupport )

const FName AKRBuildableSignSupport::PoleMeshName( TEXT( "PoleComponentProxy" ) );

AKRBuildableSignSupport::AKRBuildableSignSupport()
{
	mHologramClass = AKRSignPoleHologram::StaticClass();
	mPoleInstanceData.MaxScalableDrawDistance = 50000.f;

	mPoleComponentProxy = CreateDefaultSubobject<UKRColoredInstanceMeshProxy>( PoleMeshName );
	KRPipeSupportMesh::Construct( *mPoleComponentProxy, RootComponent );
}

void AKRBuildableSignSupport::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// Height and mesh travel only with the first replication, so they must be set before it.
	DOREPLIFETIME_CONDITION( AKRBuildableSignSupport, mHeight, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRBuildableSignSupport, mPoleMesh, COND_InitialOnly );
}

void AKRBuildableSignSupport::BeginPlay()
{
	// The choice is made before the parent's BeginPlay, so that the parent already finds the final
	// instance data or the final proxy.
	UClass* const Descriptor = GetBuiltWithDescriptor();
	const bool HasHeightMeshes = Descriptor && Descriptor->IsChildOf<UKRPoleDescriptor>();
	const bool IsPlainMesh = !HasHeightMeshes && mPoleMesh && mPoleComponentProxy;
	if( HasHeightMeshes )
	{
		// Each machine finds the mesh from the height, which replaces any mesh that was set or
		// replicated.
		mPoleMesh = UKRPoleDescriptor::FindBestHeightMesh( Descriptor, mHeight ).Mesh;
		mPoleInstanceData.StaticMesh = mPoleMesh;
		// Z stays at 1 because the chosen mesh already accounts for the height.
		mPoleInstanceData.RelativeTransform.SetScale3D( FVector( mPoleScale.X, mPoleScale.Y, 1. ) );
		mPoleInstanceData.MaxDrawDistance = 40000.f;

		// The instance draws the pole, and the buildable subsystem would warn of a proxy without a mesh.
		if( mPoleComponentProxy && !mPoleComponentProxy->GetStaticMesh() )
		{
			mPoleComponentProxy->DestroyComponent();
			mPoleComponentProxy = nullptr;
		}
	}
	else if( IsPlainMesh )
	{
		KRPipeSupportMesh::SetPlainMesh( *mPoleComponentProxy, mPoleMesh );
	}

	Super::BeginPlay();

	if( IsPlainMesh )
	{
		mPoleComponentProxy->mBlockInstancing = false;
	}
	if( HasAuthority() )
	{
		// A dormant actor sends no further property updates until it is woken, so code that
		// changes replicated state later must wake it first.
		SetNetDormancy( DORM_DormantAll );
	}
}

void AKRBuildableSignSupport::OnBuildEffectActorFinished()
{
	Super::OnBuildEffectActorFinished();
	// Applies the stored scale now, because SetPoleScale held it back during the effect.
	SetPoleScale( mPoleScale );
}

void AKRBuildableSignSupport::SetPoleScale( FVector2D poleScale )
{
	// Stored before the early return, so a scale that arrives during the build effect is not lost.
	mPoleScale = poleScale;
	if( IsPlayingBuildEffect() )
	{
		return;
	}

	// A pole scale of (2, 1.5) becomes (2, 1.5, 1).
	const FVector Scale( poleScale.X, poleScale.Y, 1. );
	if( mPoleComponentProxy && mPoleComponentProxy->IsInstanced() )
	{
		// The proxy passes its new transform on to its instance, but only a movable component takes one.
		mPoleComponentProxy->SetMobility( EComponentMobility::Movable );
		mPoleComponentProxy->SetRelativeScale3D( Scale );
		mPoleComponentProxy->SetMobility( EComponentMobility::Static );
		return;
	}
	// Without an instanced proxy the pole is drawn by lightweight instances, which take the scale
	// directly through their handles.
	for( FInstanceHandle* const Handle : mInstanceHandles )
	{
		Handle->SetInstanceScale( Scale );
	}
}

TArray<FInstanceData> AKRBuildableSignSupport::GetActorLightweightInstanceData_Implementation() const
{
	// Hands out a copy of the instance data, so later scale changes have to go through the handles
	// in SetPoleScale. An empty list means there is nothing to draw this way.
	return mCanContainLightweightInstances ? TArray<FInstanceData>{ mPoleInstanceData } : TArray<FInstanceData>();
}

bool AKRBuildableSignSupport::ShouldShowCenterGuidelinesForHologram( const AKRHologram* hologram ) const
{
	// Any sign pole hologram gets the guidelines, and other holograms follow the rule of
	// AKRBuildable. That class is named directly, so an override in a class between the two would
	// be passed over.
	return Cast<AKRSignPoleHologram>( hologram ) || AKRBuildable::ShouldShowCenterGuidelinesForHologram( hologram );
}
