/*
 * Sets up a pipe support of variable length when it enters play: it picks the mesh, finds the
 * component that marks the upper end, and moves that component to the height and tilt of the
 * support. BeginPlay needs this order, because the mesh has to be chosen before it is shown or
 * handed over as instance data, and the marker has to be found before it can be moved. The mesh is
 * shown either by the proxy component or through lightweight instance data, and in the second case
 * the proxy is destroyed.
 */
#include "Buildables/KRBuildablePipelineSupport.h"

#include "Buildables/KRPipeSupportMesh.h"
#include "Engine/StaticMesh.h"
#include "Factory/KRSwatchGroup.h"
#include "Hologram/KRPipelineSupportHologram.h"
#include "Net/UnrealNetwork.h"
#include "Pipes/KRPipeConnectionComponent.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRBuildablePipelineSupport )

const FName AKRBuildablePipelineSupport::SupportMeshName( TEXT( "SupportMeshCompProxyHolder" ) );

AKRBuildablePipelineSupport::AKRBuildablePipelineSupport()
{
	mHologramClass = AKRPipelineSupportHologram::StaticClass();
	mSwatchGroup = UKRSwatchGroup_Pipeline::StaticClass();
	mSupportComponentDefaultMesh = CreateDefaultSubobject<UKRColoredInstanceMeshProxy>( SupportMeshName );
	KRPipeSupportMesh::Construct( *mSupportComponentDefaultMesh, RootComponent );
	mSupportComponentDefaultMesh->SetCanEverAffectNavigation( false );
}

void AKRBuildablePipelineSupport::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	// These values go out only with the first replication of the actor, so a later change on the
	// server does not reach clients that already have it.
	DOREPLIFETIME_CONDITION( AKRBuildablePipelineSupport, mLength, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRBuildablePipelineSupport, mVerticalAngle, COND_InitialOnly );
	DOREPLIFETIME_CONDITION( AKRBuildablePipelineSupport, mSupportMesh, COND_InitialOnly );
}

void AKRBuildablePipelineSupport::BeginPlay()
{
	KRPipeSupportMesh::Choose( *this, mLength, mSupportMesh );
	FindLengthComponent();

	const bool IsPlainMesh = !DoesContainLightweightInstances_Native() && mSupportMesh;
	if( IsPlainMesh )
	{
		KRPipeSupportMesh::SetPlainMesh( *mSupportComponentDefaultMesh, mSupportMesh );
	}
	else if( DoesContainLightweightInstances_Native() )
	{
		ReplaceMeshByInstance();
	}
	SetupConnectionComponent();

	// The support has set up its own mesh and height, so the pole base is left out.
	AKRBuildable::BeginPlay();

	if( IsPlainMesh )
	{
		mSupportComponentDefaultMesh->mBlockInstancing = false;
	}
	SetNetDormancy( DORM_Initial );
}

void AKRBuildablePipelineSupport::FindLengthComponent()
{
	// A connection that is already set is kept. Otherwise the first pipe connection on the actor
	// is taken, and AddUnique keeps the tag single if it is there already.
	if( !mSnapOnly0 )
	{
		mSnapOnly0 = FindComponentByClass<UKRPipeConnectionComponentBase>();
	}
	if( mSnapOnly0 )
	{
		mSnapOnly0->ComponentTags.AddUnique( UKRPoleDescriptor::mPoleHeightComponentTag );
		mSnapOnly0->SetPipeConnectionType( EPipeConnectionType::PCT_SNAP_ONLY );
	}
	const TArray<UActorComponent*> Tagged = GetComponentsByTag( USceneComponent::StaticClass(), UKRPoleDescriptor::mPoleHeightComponentTag );
	if( !Tagged.IsEmpty() )
	{
		mSupportLengthComponent = CastChecked<USceneComponent>( Tagged[ 0 ] );
		// A client's component has been raised already, because its location is replicated.
		const USceneComponent* const Template = CastChecked<USceneComponent>( mSupportLengthComponent->GetArchetype() );
		// The base height comes from the template, so the length is added only once. With a
		// template at Z 20 and a length of 300 the marker belongs at 320; a client that started
		// from its replicated 320 would end at 620.
		mSupportLengthComponentBaseZ = static_cast<float>( Template->GetRelativeLocation().Z );
	}
}

void AKRBuildablePipelineSupport::ReplaceMeshByInstance()
{
	mSupportInstanceData.StaticMesh = mSupportMesh;
	// The transform has to be read before the proxy is destroyed. Afterwards the pointer is null,
	// and only the plain mesh branch of BeginPlay uses it again.
	mSupportInstanceData.RelativeTransform = mSupportComponentDefaultMesh->GetRelativeTransform();
	mSupportInstanceData.MaxDrawDistance = mSupportInstanceData.MaxScalableDrawDistance = 50000.f;
	mSupportComponentDefaultMesh->DestroyComponent();
	mSupportComponentDefaultMesh = nullptr;
}

void AKRBuildablePipelineSupport::SetupConnectionComponent()
{
	if( !mSupportLengthComponent )
	{
		return;
	}
	FVector Location = mSupportLengthComponent->GetRelativeLocation();
	Location.Z = mLength + mSupportLengthComponentBaseZ;

	// The component is unregistered for the move because a registered static component refuses a
	// new location during play. X and Y are kept, the angle becomes the pitch, and yaw and roll
	// are set to zero.
	mSupportLengthComponent->UnregisterComponent();
	mSupportLengthComponent->SetRelativeLocationAndRotation( Location, FRotator( mVerticalAngle, 0.0, 0.0 ) );
	mSupportLengthComponent->RegisterComponent();
}

TArray<FInstanceData> AKRBuildablePipelineSupport::GetActorLightweightInstanceData_Implementation() const
{
	// The single entry is the one that ReplaceMeshByInstance filled. Without lightweight instances
	// the list is empty and the proxy shows the mesh instead.
	return DoesContainLightweightInstances_Native() ? TArray<FInstanceData>{ mSupportInstanceData } : TArray<FInstanceData>();
}

UClass* AKRBuildablePipelineSupport::GetConnectionType_Implementation() { return UKRPipeConnectionComponentBase::StaticClass(); }
