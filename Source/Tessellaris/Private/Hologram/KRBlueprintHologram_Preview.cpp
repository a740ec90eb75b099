/*
 * Builds the visible preview of a blueprint, with one scene component for each building as the
 * parent of its copied meshes. A building whose look depends on its own state is drawn from that
 * state; any other goes to a registered visualizer or, failing that, has the components of its
 * class copied through SetupComponent. mCurrentDuplicatingBuildable tells the component callbacks
 * which building they work for, because they get only a template. The parents are kept in
 * mBuildableToNewRoot, which CreateConnectionRepresentations needs, so the meshes have to be made
 * before the connections.
 */
#include "Hologram/KRBlueprintHologram.h"

#include "Buildables/KRBuildableBeam.h"
#include "Buildables/KRBuildableConveyorLift.h"
#include "Buildables/KRBuildableLadder.h"
#include "Buildables/KRBuildablePassthrough.h"
#include "Buildables/KRBuildablePipelineSupport.h"
#include "Buildables/KRBuildablePole.h"
#include "Buildables/KRBuildableRailroadBridge.h"
#include "Buildables/KRBuildableRoad.h"
#include "Buildables/KRBuildableSignSupport.h"
#include "Buildables/KRBuildableWire.h"
#include "Buildables/KRSplineBuildableInterface.h"
#include "Components/InstancedStaticMeshComponent.h"
#include "Components/SkeletalMeshComponent.h"
#include "Components/SplineComponent.h"
#include "Components/SplineMeshComponent.h"
#include "Conveyors/KRConveyorLiftColumn.h"
#include "Engine/StaticMesh.h"
#include "Factory/KRFactorySettings.h"
#include "Hologram/HologramHelpers.h"
#include "Hologram/KRComponentHelpers.h"
#include "Hologram/KRSplineHologram.h"
#include "InstancedSplineMeshComponent.h"
#include "KRConstants.h"
#include "Materials/MaterialInstance.h"
#include "Rendering/KRColoredInstanceMeshProxy.h"
#include "Rendering/KROutlineColor.h"
#include "Rendering/KRSplineComponent.h"
#include "Resources/KRPoleDescriptor.h"
#include "UObject/TopLevelAssetPath.h"

namespace
{
	/** The length of one bent mesh of a previewed spline, and the length of spline that is shown at most. */
	constexpr float PreviewSplineMeshLength = 120.f;
	constexpr float MaxPreviewSplineLength = 100000.f;

	/** How far below its end the top part of a pipe support begins. */
	constexpr double SupportTopDepth = 95.0;

	constexpr double PreviewWireMeshLength = 100.0;
	constexpr double PreviewWireSag = 48.0;

	/** The visualizers of all holograms, by the path of the building's class. */
	TMap<FTopLevelAssetPath, FBuildableVisualizer>& GetBuildableVisualizers()
	{
		// Created on first use, so a visualizer can be registered before any hologram exists. The
		// keys are paths, which do not keep a class loaded.
		static TMap<FTopLevelAssetPath, FBuildableVisualizer> Visualizers;
		return Visualizers;
	}

	/** Adds a mesh to the preview. Returns null, and adds nothing, if the mesh is null. */
	template<class T = UStaticMeshComponent>
	T* AddPreviewMesh( USceneComponent& parent, UStaticMesh* mesh, const FTransform& relativeTransform = FTransform::Identity )
	{
		if( !mesh )
		{
			return nullptr;
		}
		T* const Component = NewObject<T>( &parent );
		// The preview follows the hologram, so its meshes have to be movable.
		Component->SetMobility( EComponentMobility::Movable );
		Component->SetupAttachment( &parent );
		Component->SetRelativeTransform( relativeTransform );
		Component->SetStaticMesh( mesh );
		// Parent, transform and mesh are set by now, so the component is complete when it is
		// handed over.
		FHologramHelpers::RegisterAsHologramMesh( *Component );
		return Component;
	}

	/** Returns the mesh of the building's descriptor for a height; null if that is no pole descriptor. */
	UStaticMesh* FindPoleMesh( const AKRBuildable& building, float height )
	{
		UClass* const Descriptor = building.GetBuiltWithDescriptor();
		// The null result can go straight to AddPreviewMesh, which then adds nothing.
		return Descriptor && Descriptor->IsChildOf<UKRPoleDescriptor>() ? UKRPoleDescriptor::FindBestHeightMesh( Descriptor, height ).Mesh : nullptr;
	}

	/** Returns the points of a building that follows a spline, and null for any other. */
	const TArray<FSplinePointData>* FindSplinePoints( AKRBuildable* building )
	{
		// The pointer leads into the building's own data and must not outlive the building. A null
		// building fails every cast and gives null as well.
		if( const IKRSplineBuildableInterface* const Spline = Cast<IKRSplineBuildableInterface>( building ) )
		{
			return &Spline->GetSplinePointData();
		}
		if( const AKRBuildableRoad* const Road = Cast<AKRBuildableRoad>( building ) )
		{
			return &Road->mSplineData;
		}
		const AKRBuildableRailroadBridge* const Bridge = Cast<AKRBuildableRailroadBridge>( building );
		return Bridge ? &Bridge->mSplineData : nullptr;
	}

	void AddPreviewOfPole( AKRBuildablePole& pole, USceneComponent& parent )
	{
		// A pole without a selected version gets its mesh from the descriptor, by height. With a
		// version, its lightweight instances are copied if it has them, and otherwise the mesh of
		// that version is used.
		if( pole.mSelectedPoleVersion == INDEX_NONE )
		{
			AddPreviewMesh( parent, FindPoleMesh( pole, pole.mHeight ) );
		}
		else if( pole.DoesContainLightweightInstances_Native() )
		{
			KRComponentHelpers::CreateHologramMeshesForInstances( pole, parent, parent, nullptr );
		}
		else
		{
			AddPreviewMesh( parent, pole.GetHeightMesh( pole.mSelectedPoleVersion ).Mesh );
		}
	}

	void AddPreviewOfSupport( const AKRBuildablePipelineSupport& support, USceneComponent& parent )
	{
		UStaticMesh* const Post = FindPoleMesh( support, support.mLength );
		UStaticMesh* const Top = support.mSupportComponentDefaultMesh ? support.mSupportComponentDefaultMesh->GetStaticMesh() : nullptr;
		AddPreviewMesh( parent, Post );
		// Without a post, the top would float, and a top with the same mesh as the post would show
		// that mesh twice. A null top passes this test, but AddPreviewMesh ignores it.
		if( Post && Top != Post )
		{
			// The top is pitched by the support's angle and starts below the end of the post: with
			// a length of 400 it sits at 305.
			AddPreviewMesh( parent, Top, FTransform( FRotator( support.mVerticalAngle, 0.0, 0.0 ), FVector( 0.0, 0.0, support.mLength - SupportTopDepth ) ) );
		}
	}

	void AddPreviewOfWire( const AKRBuildableWire& wire, USceneComponent& parent )
	{
		for( const FWireInstance& Strand : wire.GetWireInstances() )
		{
			const FVector Span = Strand.CachedRelativeLocations[ 1 ] - Strand.CachedRelativeLocations[ 0 ];
			// The straight mesh is scaled along X to span both ends: a strand 250 long gets a
			// scale of 2.5 and is placed at the middle of the span.
			const double Stretch = Span.Size() / PreviewWireMeshLength;
			const FVector Middle = Strand.CachedRelativeLocations[ 0 ] + Span * 0.5;
			if( UStaticMeshComponent* const Mesh = AddPreviewMesh(
					parent, wire.mWireMesh, FTransform( Span.Rotation(), Middle, FVector( Stretch, 1.0, 1.0 ) ) ) )
			{
				// Slot 0 holds the stretch and slots 1 to 3 the sag, as numbers for the material.
				// The sag is the same for strands of any length.
				Mesh->SetCustomPrimitiveDataFloat( 0, static_cast<float>( Stretch ) );
				Mesh->SetCustomPrimitiveDataVector3( 1, FVector( 0.0, 0.0, -PreviewWireSag ) );
			}
		}
	}

	void AddPreviewOfLadder( const AKRBuildableLadder& ladder, USceneComponent& parent )
	{
		// One instanced component holds all segments; without a segment mesh the ladder has no
		// preview.
		if( UInstancedStaticMeshComponent* const Segments = AddPreviewMesh<UInstancedStaticMeshComponent>( parent, ladder.GetLadderSegmentMesh() ) )
		{
			const FRotator SegmentRotation( 0.0, 90.0, 0.0 );
			for( int32 Index = 0; Index < ladder.GetNumSegments(); ++Index )
			{
				// Segments stack upwards from the origin: with a mesh height of 100, three of them
				// start at 0, 100 and 200.
				Segments->AddInstance( FTransform( SegmentRotation, FVector( 0.0, 0.0, Index * ladder.GetLadderMeshHeight() ) ) );
			}
		}
	}
}

// --- Visualizers ---

void AKRBlueprintHologram::RegisterCustomBuildableVisualization( TSubclassOf<AKRBuildable> buildableClass, const FBuildableVisualizer& visualizer )
{
	// The search in FindCustomVisualizer stops before the base class, so an entry for it would
	// never be found.
	if( buildableClass && buildableClass.Get() != AKRBuildable::StaticClass() )
	{
		// Registering a class again replaces its earlier visualizer.
		GetBuildableVisualizers().Add( buildableClass->GetClassPathName(), visualizer );
	}
}

bool AKRBlueprintHologram::FindCustomVisualizer( TSubclassOf<AKRBuildable> buildableClass, FBuildableVisualizer& out_visualizer )
{
	// Walks from the class up through its parents, so the entry of the nearest class wins and one
	// entry also serves derived classes. If nothing is found, out_visualizer keeps its value.
	for( const UClass* Class = buildableClass; Class && Class != AKRBuildable::StaticClass(); Class = Class->GetSuperClass() )
	{
		if( const FBuildableVisualizer* const Visualizer = GetBuildableVisualizers().Find( Class->GetClassPathName() ) )
		{
			out_visualizer = *Visualizer;
			return true;
		}
	}
	return false;
}

// --- The buildings ---

void AKRBlueprintHologram::DuplicateMeshComponentsFromBuildableArray( const TArray<TObjectPtr<AKRBuildable>>& buildables )
{
	for( AKRBuildable* const Building : buildables )
	{
		USceneComponent* const Root = NewObject<USceneComponent>( this );
		Root->SetMobility( EComponentMobility::Movable );
		Root->SetupAttachment( RootComponent );
		// The transform of the building is taken as relative to the hologram's root, so the origin
		// around which the buildings are laid out becomes the origin of the hologram.
		Root->SetRelativeTransform( Building->GetActorTransform() );
		Root->RegisterComponent();
		mBuildableToNewRoot.Add( Building, Root );

		// Has to be set before any component is copied, since CopySpline reads the spline points
		// from this building.
		mCurrentDuplicatingBuildable = Building;
		FBuildableVisualizer Visualizer;
		// These kinds come first, so a visualizer registered for one of them is not asked.
		if( AddPreviewOfShapedBuilding( *Building, *Root ) )
		{
			continue;
		}
		// An entry that is not bound falls through to the components of the class, even if a
		// parent class has a bound one.
		if( FindCustomVisualizer( Building->GetClass(), Visualizer ) && Visualizer.IsBound() )
		{
			Visualizer.Execute( this, Building, Root );
		}
		else
		{
			AddPreviewOfClass( *Building, *Root );
		}
	}
	// With no current building, a later call of CopySpline finds no points and copies nothing.
	mCurrentDuplicatingBuildable = nullptr;
	// Comes last, when the meshes of all buildings exist.
	SetMaterialState( EHologramMaterialState::HMS_OK );
}

// Handles the buildings whose meshes follow from their height, length, ends or connections, which
// the components of their class do not show. The result tells whether the kind was recognized, not
// whether a mesh was added; true keeps the caller from drawing the building a second time.
bool AKRBlueprintHologram::AddPreviewOfShapedBuilding( AKRBuildable& building, USceneComponent& parent )
{
	if( const AKRBuildableConveyorLift* const Lift = Cast<AKRBuildableConveyorLift>( &building ) )
	{
		// Describes the lift by the state of this one building: where its top is, what its ends
		// pass through and which way it runs. MakeSegments turns that into meshes with transforms
		// relative to the building.
		const FConveyorLiftColumn Column = {
			.TopTransform = Lift->GetTopTransform(),
			.BottomHole = Lift->GetSnappedPassthrough( AKRBuildableConveyorLift::BottomEnd ),
			.TopHole = Lift->GetSnappedPassthrough( AKRBuildableConveyorLift::TopEnd ),
			.IsReversed = Lift->GetIsReversed(),
			.SegmentHeight = Lift->mMeshHeight,
			.BottomMesh = Lift->mBottomMesh,
			.MidMesh = Lift->mMidMesh,
			.HalfMidMesh = Lift->mHalfMidMesh,
			.TopMesh = Lift->mTopMesh,
			.FlipsDownwardFlow = Lift->mFlipMeshOnReverse,
			.FlipOffset = 50.0,
			.DrawsShortDropAsOne = true,
		};
		for( const FConveyorLiftColumn::FSegment& Segment : Column.MakeSegments() )
		{
			AddPreviewMesh( parent, Segment.Mesh, Segment.Transform );
		}
	}
	else if( AKRBuildablePole* const Pole = Cast<AKRBuildablePole>( &building ) )
	{
		AddPreviewOfPole( *Pole, parent );
	}
	else if( const AKRBuildablePipelineSupport* const Support = Cast<AKRBuildablePipelineSupport>( &building ) )
	{
		AddPreviewOfSupport( *Support, parent );
	}
	else if( const AKRBuildableWire* const Wire = Cast<AKRBuildableWire>( &building ) )
	{
		AddPreviewOfWire( *Wire, parent );
	}
	else if( const AKRBuildableLadder* const Ladder = Cast<AKRBuildableLadder>( &building ) )
	{
		AddPreviewOfLadder( *Ladder, parent );
	}
	else if( const AKRBuildablePassthroughBase* const Hole = Cast<AKRBuildablePassthroughBase>( &building ) )
	{
		// The tube is built for the thickness of the building that the hole is snapped to.
		for( const FPassthroughTubePiece& Piece : Hole->GetTubePieces( Hole->GetSnappedBuildingThickness() ) )
		{
			AddPreviewMesh( parent, Piece.Mesh, FTransform( Piece.Rotation, Piece.Location ) );
		}
	}
	else if( const AKRBuildableSignSupport* const SignSupport = Cast<AKRBuildableSignSupport>( &building ) )
	{
		// Only the cross-section is scaled; the height comes from the choice of the mesh.
		const FVector Scale( SignSupport->GetPoleScale(), 1.0 );
		AddPreviewMesh( parent, FindPoleMesh( *SignSupport, SignSupport->mHeight ), FTransform( FQuat::Identity, FVector::ZeroVector, Scale ) );
	}
	else
	{
		return false;
	}
	return true;
}

void AKRBlueprintHologram::AddPreviewOfClass( AKRBuildable& building, USceneComponent& parent )
{
	TArray<UStaticMeshComponent*> InstanceMeshes;
	// Works from the class, not from the building, and calls SetupComponent for the components it
	// copies. What differs in this one building has to be applied afterwards, as for the beam
	// below.
	KRComponentHelpers::DuplicateComponents(
		building.GetClass(), &parent, KRComponentHelpers::FComponentDuplicator::CreateUObject( this, &AKRBlueprintHologram::SetupComponent ), &InstanceMeshes );

	const AKRBuildableBeam* const Beam = Cast<AKRBuildableBeam>( &building );
	// The length is divided by the default length, which therefore must not be zero.
	if( Beam && Beam->GetDefaultLength() > 0.f )
	{
		for( UStaticMeshComponent* const Mesh : InstanceMeshes )
		{
			// A beam of 800 with a default length of 400 gets a Z scale of 2. This sets the world
			// scale and so replaces the one copied from the class.
			Mesh->SetWorldScale3D( FVector( 1.0, 1.0, Beam->GetLength() / Beam->GetDefaultLength() ) );
		}
	}
}

void AKRBlueprintHologram::CreateConnectionRepresentations( const TArray<TObjectPtr<AKRBuildable>>& buildables )
{
	for( const AKRBuildable* const Building : buildables )
	{
		// The lookup asserts that the building has a root, so this must run after
		// DuplicateMeshComponentsFromBuildableArray, with buildings that were passed to it.
		SetupConnectionMeshesOf( *Building, *mBuildableToNewRoot[ Building ] );
	}
}

// --- Their components ---

USceneComponent* AKRBlueprintHologram::SetupComponent(
	USceneComponent* attachParent, UActorComponent* componentTemplate, const FName& componentName, const FName& attachSocketName )
{
	// Many buildings have components of the same name.
	const auto MakeName = [ & ] { return MakeUniqueObjectName( this, componentTemplate->GetClass(), componentName ); };
	// A spline is copied here without the base class. The result is null even if a copy was made;
	// that copy is reached through mBlueprintWorldSplineToHoloSpline.
	if( USplineComponent* const Spline = Cast<USplineComponent>( componentTemplate ) )
	{
		CopySpline( attachParent, Spline, MakeName(), attachSocketName );
		return nullptr;
	}

	UMeshComponent* const Template = Cast<UMeshComponent>( componentTemplate );
	// Only meshes go on from here. The base class makes the visible copy under a name of its own,
	// and if it makes none there is no outline either.
	if( !Template || !Super::SetupComponent( attachParent, componentTemplate, MakeName(), attachSocketName ) )
	{
		return nullptr;
	}

	// A second copy of the same mesh, which serves only for the outline. It is also what this
	// method returns, not the copy of the base class.
	UMeshComponent* const Outline = DuplicateComponent( attachParent, Template, MakeName() );
	if( UKRColoredInstanceMeshProxy* const Proxy = Cast<UKRColoredInstanceMeshProxy>( Outline ) )
	{
		// Set before the component is registered below, so that it is in force from the start.
		Proxy->mBlockInstancing = true;
	}
	Outline->SetupAttachment( attachParent, attachSocketName );
	Outline->SetCollisionEnabled( ECollisionEnabled::NoCollision );
	Outline->SetCastShadow( false );
	for( int32 Slot = 0; Slot < Outline->GetNumMaterials(); ++Slot )
	{
		Outline->SetMaterial( Slot, UKRFactorySettings::Get()->mDefaultValidPlacementMaterial );
	}
	// Kept out of the main pass, this copy does not cover the visible one. It writes only to the
	// custom depth buffer, where the stencil value selects the colour of the outline.
	Outline->SetRenderInMainPass( false );
	Outline->SetRenderCustomDepth( true );
	Outline->SetCustomDepthStencilValue( static_cast<int32>( EOutlineColor::OC_HOLOGRAMLINE ) );
	// Registration comes after all settings, so the component starts out with them.
	Outline->RegisterComponent();
	return Outline;
}

USplineComponent* AKRBlueprintHologram::CopySpline(
	USceneComponent* attachParent, USplineComponent* splineTemplate, const FName& componentName, const FName& attachSocketName )
{
	// The template belongs to the class and does not know the course of this building, so the
	// points come from the building itself. A building that follows no spline gets no copy.
	const TArray<FSplinePointData>* const Points = FindSplinePoints( mCurrentDuplicatingBuildable );
	if( !Points )
	{
		return nullptr;
	}

	USplineComponent* const Spline = DuplicateComponent( attachParent, splineTemplate, componentName );
	Spline->SetupAttachment( attachParent, attachSocketName );
	Spline->SetCollisionProfileName( KRCollisionProfile::Hologram );
	Spline->SetCastShadow( false );
	// The points copied from the template must go, or the course would start with them. The update
	// is put off here and for each added point, and done once when all are in.
	Spline->ClearSplinePoints( false );
	for( const FSplinePointData& Point : *Points )
	{
		Spline->AddSplinePointFromData( Point, ESplineCoordinateSpace::Local, false );
	}
	Spline->UpdateSpline();
	Spline->RegisterComponent();
	// Keeps the link from the building to its spline in the hologram.
	mBlueprintWorldSplineToHoloSpline.Add( mCurrentDuplicatingBuildable, Spline );

	const UKRSplineComponent* const DressedTemplate = Cast<UKRSplineComponent>( splineTemplate );
	// The mesh of the template is the first choice, but the building's own instanced spline meshes
	// override it, the last one found winning. The building's interface is asked only if there is
	// still no mesh.
	UStaticMesh* Mesh = DressedTemplate ? DressedTemplate->mSplineMesh : nullptr;
	for( const UInstancedSplineMeshComponent* const Segments : TInlineComponentArray<UInstancedSplineMeshComponent*>( mCurrentDuplicatingBuildable ) )
	{
		Mesh = Segments->GetStaticMesh();
	}
	if( const IKRSplineBuildableInterface* const Building = Cast<IKRSplineBuildableInterface>( mCurrentDuplicatingBuildable.Get() ); Building && !Mesh )
	{
		Mesh = Building->GetSplineMesh();
	}
	if( Mesh )
	{
		// The components belong to the hologram, which keeps them.
		TArray<TObjectPtr<USplineMeshComponent>> Pieces;
		// The empty function means that the pieces need no further setup.
		AKRSplineHologram::FitSplineMeshes( *Spline, Pieces, Mesh, PreviewSplineMeshLength, MaxPreviewSplineLength, []( USplineMeshComponent& ) {} );
	}
	return Spline;
}
