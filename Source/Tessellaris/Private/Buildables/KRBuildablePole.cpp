/*
 * Gives a pole the mesh variant that suits its height and puts its snap connection at the top. A
 * pole without a variant gets one in BeginPlay, before the base class runs; one that has a
 * variant, a mesh and a proxy component shows the mesh through the proxy. Poles can also be drawn
 * as abstract instances, and then mSelectedPoleVersion picks the entry of the instance data.
 */
#include "Buildables/KRBuildablePole.h"

#include "AbstractInstanceManager.h"
#include "Buildables/KRPipeSupportMesh.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Engine/StaticMesh.h"
#include "Hologram/KRPoleHologram.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildablePole )

const FName AKRBuildablePole::PoleMeshName( TEXT( "PoleComponentProxy" ) );

AKRBuildablePole::AKRBuildablePole( const FObjectInitializer& objectInitializer )
	: Super( objectInitializer )
{
	mHologramClass = AKRPoleHologram::StaticClass();

	// The component is optional, since AKRBuildablePoleLightweight leaves it out. The pointer can
	// therefore be null and has to be tested before use.
	mPoleComponentProxy = CreateOptionalDefaultSubobject<UKRColoredInstanceMeshProxy>( PoleMeshName );
	if( mPoleComponentProxy )
	{
		KRPipeSupportMesh::Construct( *mPoleComponentProxy, RootComponent );
	}

	mSnapOnly0 = CreateDefaultSubobject<UKRFactoryConnectionComponent>( TEXT( "SnapOnly0" ) );
	mSnapOnly0->SetMobility( EComponentMobility::Static );
	mSnapOnly0->SetupAttachment( RootComponent );
	mSnapOnly0->ComponentTags.Add( UKRPoleDescriptor::mPoleHeightComponentTag );
	mSnapOnly0->SetDirection( EFactoryConnectionDirection::FCD_SNAP_ONLY );
	mSnapOnly0->SetConnectorClearance( 0.f );
}

void AKRBuildablePole::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// Height and variant are sent once with the actor, so they have to be final before it first
	// replicates.
	DOREPLIFETIME_CONDITION( AKRBuildablePole, mHeight, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRBuildablePole, mSelectedPoleVersion, COND_InitialOnly );
}

void AKRBuildablePole::BeginPlay()
{
	// INDEX_NONE means that no variant has been chosen yet.
	const bool IsPlainMesh = mSelectedPoleVersion != INDEX_NONE && mPoleMesh && mPoleComponentProxy;
	if( IsPlainMesh )
	{
		KRPipeSupportMesh::SetPlainMesh( *mPoleComponentProxy, mPoleMesh );
	}
	else if( mSelectedPoleVersion == INDEX_NONE )
	{
		SelectVersion();
	}

	Super::BeginPlay();

	if( IsPlainMesh )
	{
		mPoleComponentProxy->mBlockInstancing = false;
	}
	SetupConnectionComponent();
	if( HasAuthority() )
	{
		SetNetDormancy( DORM_Initial );
	}
}

void AKRBuildablePole::SelectVersion()
{
	UClass* const Descriptor = GetBuiltWithDescriptor();
	if( !Descriptor || !Descriptor->IsChildOf<UKRPoleDescriptor>() )
	{
		// The version stays INDEX_NONE here, so FindSelectedInstance finds nothing and no instance
		// is made.
		return;
	}
	TArray<FPoleHeightMesh> Variants;
	UKRPoleDescriptor::GetHeightMeshes( Descriptor, Variants );
	mPoleMesh = FPoleHeightMesh::FindNearest( Variants, mHeight ).Mesh;
	// The index is found through the mesh, so the first of two variants with the same mesh wins.
	// It is later used on the instance data as well, so both lists must have the same order. As an
	// int8 it can number variants only up to 127.
	mSelectedPoleVersion = static_cast<int8>( Variants.IndexOfByPredicate( [ this ]( const FPoleHeightMesh& variant ) { return variant.Mesh == mPoleMesh; } ) );
}

void AKRBuildablePole::SetupConnectionComponent()
{
	FVector Location = mSnapOnly0->GetRelativeLocation();
	// Only the height changes: a pole of height 400 has its snap point at Z 400 above its origin,
	// while X and Y stay as the class set them.
	Location.Z = mHeight;

	// A static component moves only while it is not registered.
	mSnapOnly0->UnregisterComponent();
	mSnapOnly0->SetRelativeLocation( Location );
	mSnapOnly0->RegisterComponent();
}

const FInstanceData* AKRBuildablePole::FindSelectedInstance() const
{
	const bool HasInstance = mCanContainLightweightInstances && mInstanceDataCDO && mInstanceDataCDO->GetInstanceData().IsValidIndex( mSelectedPoleVersion );
	// The pointer leads into the list held by mInstanceDataCDO and not to a copy. A version
	// outside the list, INDEX_NONE included, gives null.
	return HasInstance ? &mInstanceDataCDO->GetInstanceData()[ mSelectedPoleVersion ] : nullptr;
}

TArray<FInstanceData> AKRBuildablePole::GetActorLightweightInstanceData_Implementation() const
{
	const FInstanceData* const Instance = FindSelectedInstance();
	return Instance ? TArray<FInstanceData>{ *Instance } : TArray<FInstanceData>();
}

void AKRBuildablePole::SetupInstances_Native( bool bInitializeHidden )
{
	const FInstanceData* const Instance = FindSelectedInstance();
	if( !Instance || mIsDismantled )
	{
		return;
	}
	FInstanceHandle* Handle = nullptr;
	AAbstractInstanceManager::SetInstanceFromDataStatic( this, GetActorTransform(), *Instance, Handle, bInitializeHidden );
	// The handle is filled in by the call above. It is kept only if an instance was really made,
	// so no null gets into mInstanceHandles here.
	if( Handle )
	{
		mInstanceHandles.Add( Handle );
	}
}

// Leaves out the proxy component by its name. With mPoleComponentProxy null, BeginPlay never takes
// the plain mesh path, and the mesh can only come from an instance.
AKRBuildablePoleLightweight::AKRBuildablePoleLightweight( const FObjectInitializer& objectInitializer )
	: Super( objectInitializer.DoNotCreateDefaultSubobject( PoleMeshName ) )
{}
