/*
 * Places a pole in one or two steps: the aim first moves the foot, then, for a pole with several
 * height meshes or in zoop mode, it sets a height. SetPoleHeight turns that height into the mesh,
 * the clearance box and the stacked copies. The preview, the placement check and the construction
 * all count with GetNumStackedCopies, so they agree on the copies. BeginPlay has to read the
 * meshes and the stack height before a height can take full effect.
 */
#include "Hologram/KRPoleHologram.h"

#include "Buildables/KRBuildablePole.h"
#include "Buildables/KRBuildableSignSupport.h"
#include "Components/InstancedStaticMeshComponent.h"
#include "Hologram/HologramHelpers.h"
#include "Hologram/KRHologramBuildModeDescriptor.h"
#include "Hologram/KRPoleStack.h"
#include "KRConstants.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPoleHologram )

AKRPoleHologram::AKRPoleHologram()
{
	mAllowEdgePlacementInDesignerEvenOnIntersect = true;
	mUseGradualFoundationRotations = true;
	mCreateClearanceSnapMeshVisualization = false;

	mPoleMeshComponent = CreateDefaultSubobject<UStaticMeshComponent>( TEXT( "PoleMesh" ) );
	mInstancedMeshComponent = CreateDefaultSubobject<UInstancedStaticMeshComponent>( TEXT( "Instanced Mesh Component" ), true );
	// The element type is spelled out because the two members differ in type, so none could be
	// deduced from a bare list.
	for( UStaticMeshComponent* const Mesh : std::initializer_list<UStaticMeshComponent*>{ mPoleMeshComponent, mInstancedMeshComponent } )
	{
		Mesh->SetMobility( EComponentMobility::Movable );
		Mesh->SetupAttachment( RootComponent );
		Mesh->SetCollisionProfileName( KRCollisionProfile::Hologram );
		Mesh->ComponentTags.Add( HOLOGRAM_MESH_TAG );
	}
}

void AKRPoleHologram::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRPoleHologram, mPoleHeight );
}

void AKRPoleHologram::BeginPlay()
{
	Super::BeginPlay();

	// A pole with a single mesh keeps this one, because SetPoleHeight looks for another only if
	// there are several.
	mPoleMesh = FindHeightMesh( 0.f );
	mHasMultipleHeightMeshes = UKRPoleDescriptor::NumHeightMeshes( GetItemDescriptor().Get() ) >= 2;
	if( const AKRBuildablePoleBase* const Defaults = GetDefaultBuildable<AKRBuildablePoleBase>() )
	{
		mPoleCanStack = Defaults->CanStack();
		// The copies stand at the distance that the class sets, without the height that a subclass adds for a built pole.
		mPoleStackHeight = Defaults->AKRBuildablePoleBase::GetStackHeight();
	}

	const FName HeightTag = UKRPoleDescriptor::mPoleHeightComponentTag;
	const TArray<UActorComponent*> Tagged = GetComponentsByTag( USceneComponent::StaticClass(), HeightTag );
	UE_CLOG( Tagged.IsEmpty(), LogHologram, Warning, TEXT( "%s::BeginPlay, no component tagged '%s' found." ), *GetName(), *HeightTag.ToString() );
	mPoleHeightComponent = Tagged.IsEmpty() ? nullptr : CastChecked<USceneComponent>( Tagged[ 0 ] );
	// The flag is still set if UpdatePoleMesh ran before the tagged component was known.
	if( mPendingHeightLocationUpdate )
	{
		UpdatePoleHeightRelativeLoc();
	}
	ShowPoleMesh();

	// A client that begins to watch in the middle of a placement has received the height before it knew the meshes.
	if( mPoleHeight != 0.f )
	{
		OnRep_PoleHeight();
	}
}

void AKRPoleHologram::OnRep_Owner()
{
	Super::OnRep_Owner();
	ShowStackedCopies();
}

// --- Height and stack ---

FPoleHeightMesh AKRPoleHologram::FindHeightMesh( float height ) const
{
	const AKRBuildablePoleBase* const Defaults = Cast<AKRBuildablePoleBase>( mBuildClass.GetDefaultObject() );
	const FPoleHeightMesh OfBuilding = Defaults ? Defaults->FindBestHeightMesh( height ) : FPoleHeightMesh();
	// A mesh of the building itself wins; the descriptor is asked only if the building has none.
	return OfBuilding.Mesh ? OfBuilding : UKRPoleDescriptor::FindBestHeightMesh( GetItemDescriptor().Get(), height );
}

// The height is stored first because ShowStackedCopies counts from mPoleHeight, not from the
// argument.
void AKRPoleHologram::SetPoleHeight( float height )
{
	mPoleHeight = height;
	if( mHasMultipleHeightMeshes )
	{
		mPoleMesh = FindHeightMesh( height );
		UpdatePoleMesh();
	}
	ShowStackedCopies();
}

void AKRPoleHologram::UpdatePoleMesh()
{
	if( mPoleMesh.Mesh )
	{
		// UpdatePoleHeightRelativeLoc clears the flag again if the component is known; otherwise
		// BeginPlay catches up.
		mPendingHeightLocationUpdate = true;
		UpdatePoleHeightRelativeLoc();
		ShowPoleMesh();
	}

	// The box stands on the foot and is taller than the mesh by twice the extent's Z. With an
	// extent of (50, 50, 10) and a mesh height of 400, Extent.Z is 210 and the box reaches from 0
	// to 420.
	const FVector Extent = mClearanceExtent + FVector::UpVector * ( mPoleMesh.Height * 0.5f );
	const FVector Centre = FVector::UpVector * Extent.Z;
	mPoleClearanceData.ClearanceBox = FBox( Centre - Extent, Centre + Extent );
}

void AKRPoleHologram::UpdatePoleHeightRelativeLoc()
{
	if( mPoleHeightComponent )
	{
		FVector Location = mPoleHeightComponent->GetRelativeLocation();
		Location.Z = mPoleMesh.Height;
		mPoleHeightComponent->SetRelativeLocation( Location );
		mPendingHeightLocationUpdate = false;
	}
}

void AKRPoleHologram::ShowPoleMesh()
{
	mPoleMeshComponent->SetStaticMesh( mPoleMesh.Mesh );
	mInstancedMeshComponent->SetStaticMesh( mPoleMesh.Mesh );
}

// Counts the poles above the first one. A height of 950 with a stack height of 200 gives 4.75, so
// 4 copies and 5 poles in all; a mMaxZoopAmount of 3 would limit that to 3 copies.
int32 AKRPoleHologram::GetNumStackedCopies() const
{
	return mPoleCanStack && IsCurrentBuildMode( mBuildModeZoop ) ? KRPoleStack::CountCopies( mPoleHeight, mPoleStackHeight, mMaxZoopAmount ) : 0;
}

// The instances are rebuilt only when their number changes. A new mesh needs no rebuild, since
// ShowPoleMesh gives it to the instanced component.
void AKRPoleHologram::ShowStackedCopies()
{
	const FTransform MeshTransform = mPoleMeshComponent->GetRelativeTransform();
	KRPoleStack::ShowCopies( *mInstancedMeshComponent, MeshTransform, GetNumStackedCopies(), mPoleStackHeight );
}

// --- Placement ---

bool AKRPoleHologram::IsValidHitResult( const FHitResult& hitResult ) const
{
	// The aim now sets only the height, so it does not matter what it hits.
	if( mIsAdjustingHeight )
	{
		return true;
	}
	// For a pole, stacking alone decides, and the parent class is not asked.
	if( const AKRBuildablePoleBase* const Pole = Cast<AKRBuildablePoleBase>( hitResult.GetActor() ); IsValid( Pole ) )
	{
		return mPoleCanStack && Pole->CanStack();
	}
	return Super::IsValidHitResult( hitResult ) && !KRPoleStack::IsSteepFoundationFace( hitResult.GetActor(), hitResult );
}

bool AKRPoleHologram::TrySnapToActor( const FHitResult& hitResult )
{
	// While the height is being set, a pole that comes into the aim must not pull the foot away.
	AKRBuildablePoleBase* const Pole = mPoleCanStack && !mIsAdjustingHeight ? KRPoleStack::PlaceOnHitPole( *this, hitResult ) : nullptr;
	if( Pole )
	{
		mSnappedBuilding = Pole;
	}
	return Pole != nullptr;
}

void AKRPoleHologram::SetHologramLocationAndRotation( const FHitResult& hitResult )
{
	// The parent class is left out in the second step, so the foot stays where the first step put
	// it.
	if( mIsAdjustingHeight )
	{
		SetPoleHeight( FHologramHelpers::CalcPoleHeight( hitResult, GetActorLocation() ) );
	}
	else
	{
		Super::SetHologramLocationAndRotation( hitResult );
	}
}

bool AKRPoleHologram::CanNudgeHologram() const
{
	// A nudge would push the pole out of line with the one it stands on.
	const bool StandsOnPole = IsValid( mSnappedBuilding ) && mSnappedBuilding->IsA<AKRBuildablePoleBase>();
	return !StandsOnPole && Super::CanNudgeHologram();
}

// --- Build steps and modes ---

bool AKRPoleHologram::DoMultiStepPlacement( bool isInputFromARelease )
{
	SetIsChanged( true );
	if( !mIsAdjustingHeight && ( mHasMultipleHeightMeshes || IsCurrentBuildMode( mBuildModeZoop ) ) )
	{
		mIsAdjustingHeight = true;
		return false;
	}
	return true;
}

void AKRPoleHologram::ResetBuildSteps()
{
	mIsAdjustingHeight = false;
	SetPoleHeight( 0.f );
}

void AKRPoleHologram::GetSupportedBuildModes_Implementation( TArray<TSubclassOf<UKRBuildGunModeDescriptor>>& out_buildModes ) const
{
	Super::GetSupportedBuildModes_Implementation( out_buildModes );
	if( mBuildModeZoop )
	{
		out_buildModes.AddUnique( mBuildModeZoop );
	}
}

// A height set in one mode is dropped in the next, together with its copies, and the foot can be
// aimed again.
void AKRPoleHologram::OnBuildModeChanged( TSubclassOf<UKRHologramBuildModeDescriptor> buildMode )
{
	Super::OnBuildModeChanged( buildMode );
	ResetBuildSteps();
}

void AKRPoleHologram::ReplaceHologram( AKRHologram* hologram, bool snapTransform )
{
	Super::ReplaceHologram( hologram, snapTransform );

	const AKRPoleHologram* const Old = Cast<AKRPoleHologram>( hologram );
	// Step and height are carried over together, so that the player goes on where the old hologram
	// was. This needs mHasMultipleHeightMeshes, which BeginPlay sets.
	if( Old && Old->mHasMultipleHeightMeshes && mHasMultipleHeightMeshes )
	{
		mIsAdjustingHeight = Old->mIsAdjustingHeight;
		SetPoleHeight( Old->mPoleHeight );
	}
}

// --- Validation and construction ---

void AKRPoleHologram::GetClearanceData( TArray<const FKRClearanceData*>& out_clearanceData ) const
{
	Super::GetClearanceData( out_clearanceData );
	// The list holds a pointer to the member, whose box UpdatePoleMesh rewrites in place, so the
	// hologram must outlive the list.
	out_clearanceData.Add( &mPoleClearanceData );
}

void AKRPoleHologram::CheckValidPlacement()
{
	Super::CheckValidPlacement();
	// Counting starts at 1 because the parent class has already checked the pole at the foot.
	for( int32 Copy = 1, NumCopies = GetNumStackedCopies(); Copy <= NumCopies; ++Copy )
	{
		CheckClearance( GetOffsetOfStackedCopy( Copy ) );
	}
}

// Returns the pole at the foot; the copies are built after it and are handed out_children.
AActor* AKRPoleHologram::Construct( TArray<AActor*>& out_children, FNetConstructionID constructionID )
{
	AActor* const FirstPole = Super::Construct( out_children, constructionID );

	const FVector Foot = GetActorLocation();
	for( int32 Copy = 1, NumCopies = GetNumStackedCopies(); Copy <= NumCopies; ++Copy )
	{
		ConstructCopyAt( Foot + GetOffsetOfStackedCopy( Copy ), out_children );
	}
	return FirstPole;
}

void AKRPoleHologram::ConfigureActor( AKRBuildable* inBuildable ) const
{
	Super::ConfigureActor( inBuildable );
	if( AKRBuildablePole* const Pole = Cast<AKRBuildablePole>( inBuildable ) )
	{
		// The building does not get mPoleHeight, which is the height as aimed and in zoop mode
		// spans the whole stack.
		Pole->SetPoleHeight( GetActiveMeshHeight() );
	}
	else if( AKRBuildableSignSupport* const SignSupport = Cast<AKRBuildableSignSupport>( inBuildable ) )
	{
		SignSupport->mHeight = GetActiveMeshHeight();
	}
}
