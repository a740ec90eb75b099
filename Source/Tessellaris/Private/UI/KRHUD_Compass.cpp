/*
 * Keeps the compass entries and works out, frame by frame, where they sit on the strip, how opaque
 * they are and which one shows its name. Cardinal directions are appended from the settings; the
 * other entries follow the representation manager's delegates, which add, refresh, filter and
 * remove them. UpdateCompassData then applies the filters, turns directions into places on the
 * strip through the CompassPlaces helpers, and picks the named entry. The results stay in the
 * entries as Alpha, Offset and bShouldShowName. Pointers to entries point into the array, so they
 * must not be kept once an entry is added or removed.
 */
#include "UI/KRHUD.h"

#include "Camera/PlayerCameraManager.h"
#include "Engine/Texture2D.h"
#include "Engine/World.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerController.h"
#include "GameFramework/PlayerState.h"
#include "Internationalization/Internationalization.h"
#include "KRLogCategories.h"
#include "Map/KRMapCompassSettings.h"
#include "Materials/MaterialInstanceDynamic.h"
#include "Representation/KRActorRepresentationManager.h"
#include "TimerManager.h"

namespace CompassPlaces
{
	/** The bearing at the right end of the strip, in degrees. The left end has its opposite. */
	constexpr float HalfAngle = 50.f;
	// At or below this opacity UpdateCompassEntryPlace reports the entry as not visible.
	constexpr float MinVisibleAlpha = 0.001f;
	/** Only an entry this close to the centre of the strip can show its name. */
	constexpr float MaxNamedOffset = 0.2f;
	/** How far from the ends of the strip important entries stop. */
	constexpr float ImportantMargin = 0.01f;

	// The brush comes without a resource, so the caller has to set one afterwards.
	static FSlateBrush MakeImageBrush( const FVector2f& size )
	{
		FSlateBrush Brush;
		Brush.DrawAs = ESlateBrushDrawType::Image;
		Brush.ImageSize = FVector2D( size );
		return Brush;
	}

	// Gives null when the brush holds nothing or a plain texture, as the brushes of the cardinal
	// directions do.
	static UMaterialInstanceDynamic* GetMaterialInstance( const FSlateBrush& brush ) { return Cast<UMaterialInstanceDynamic>( brush.GetResourceObject() ); }

	// Compares the direct parent, so that an existing instance is reused until the representation
	// asks for another material.
	static bool IsInstanceOf( const FSlateBrush& brush, const UMaterialInterface* material )
	{
		const UMaterialInstanceDynamic* const Instance = GetMaterialInstance( brush );
		return Instance && Instance->Parent == material;
	}

	// A view distance that the settings do not list counts as unlimited: the largest float is
	// never less than an entry's distance.
	static float GetViewDistance( const UKRActorRepresentation& representation )
	{
		const float* const Distance = GetDefault<UKRMapCompassSettings>()->mCompassViewDistances.Find( representation.GetCompassViewDistance() );
		return Distance ? *Distance : TNumericLimits<float>::Max();
	}

	/** Returns the horizontal angle from one direction to another in degrees; a positive one means to the right. Both must be horizontal. */
	static float GetBearing( const FVector& forward, const FVector& direction )
	{
		// Rounding can push the dot product of two unit vectors just past 1, where the arc cosine
		// is not a number, hence the clamp.
		const double Angle = FMath::RadiansToDegrees( FMath::Acos( FMath::Clamp( forward | direction, -1.0, 1.0 ) ) );
		const FVector Cross = forward ^ direction;
		double Side = Cross.Z;
		if( Cross.SizeSquared() > UE_SMALL_NUMBER )
		{
			// Both vectors are horizontal, so the cross product is vertical and this leaves 1 for
			// the right or -1 for the left.
			Side /= Cross.Size();
		}
		else if( ( forward | direction ) < 0.0 )
		{
			// With a side of 1 the bearing is 180 degrees, which gives a place of (180 + 50) / 100
			// = 2.3, well past the right end.
			Side = 1.0; // What lies straight behind has no side, and must not appear straight ahead.
		}
		return static_cast<float>( Angle ) * static_cast<float>( Side );
	}

	/** Returns the opacity at a place on the strip, which fades out towards both ends. */
	static float GetAlpha( float offset )
	{
		constexpr float FadeShare = 0.25f;
		constexpr float FadeExponent = 0.33f;
		// Example: a place of 0.9 is 0.1 from the right end, so the opacity is (0.1 / 0.25) ^
		// 0.33, about 0.74. Between 0.25 and 0.75 it is 1, and outside the strip the distance is
		// negative and gives 0.
		const float DistanceFromEnd = FMath::Min( offset, 1.f - offset );
		return DistanceFromEnd >= FadeShare ? 1.f : DistanceFromEnd <= 0.f ? 0.f : FMath::Pow( DistanceFromEnd / FadeShare, FadeExponent );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// The entries

void AKRHUD::OnSetupBinds()
{
	if( AKRActorRepresentationManager* const Manager = AKRActorRepresentationManager::Get( GetWorld() ) )
	{
		// The delegates are bound before the loop, because existing representations get their
		// entries through the update delegate.
		Manager->mOnActorRepresentationAdded.AddUniqueDynamic( this, &AKRHUD::OnActorRepresentationAdded );
		Manager->mOnActorRepresentationRemoved.AddUniqueDynamic( this, &AKRHUD::OnActorRepresentationRemoved );
		Manager->mOnActorRepresentationUpdated.AddUniqueDynamic( this, &AKRHUD::OnActorRepresentationUpdated );
		Manager->mOnActorRepresentationTypeFilteredOnCompass.AddUniqueDynamic( this, &AKRHUD::OnActorRepresentationFiltered );
		for( UKRActorRepresentation* const Representation : Manager->GetAllRepresentations() )
		{
			// The update also adds the entry. A client may have heard who drives what before it could find the manager.
			Representation->UpdateActorRepresentation();
		}
	}
	FInternationalization::Get().OnCultureChanged().AddUObject( this, &AKRHUD::OnCultureChanged );
}

// Each call appends a full set without looking for an earlier one, so it belongs in one-time
// setup. These entries have no representation, which is how the other methods tell them apart.
void AKRHUD::RegisterCardinalCompassDirections()
{
	for( const FCompassCardinalDirection& Direction : GetDefault<UKRMapCompassSettings>()->mCompassCardinalDirections )
	{
		FCompassEntry& Entry = mCompassEntries.AddDefaulted_GetRef();
		Entry.CardinalDirection = Direction.CardinalDirection;
		Entry.CardinalDistance = 3.4e38f;
		Entry.bCanShowName = false;
		Entry.Brush = CompassPlaces::MakeImageBrush( Direction.ImageSize );
		Entry.Brush.SetResourceObject( Direction.CardinalDirectionTexture.LoadSynchronous() );
		// The entry counts in heights of its icon.
		Entry.HeightAlignment = Direction.ImageSize.Y > 0.f ? Direction.CompassHeightOffset / Direction.ImageSize.Y / Entry.Scale : 0.f;
	}
}

// Null must not reach the search: the cardinal directions hold a null representation, so the first
// of them would match. The result is valid until the array next changes.
FCompassEntry* AKRHUD::FindCompassEntry( const UKRActorRepresentation* actorRepresentation )
{
	return actorRepresentation
		? mCompassEntries.FindByPredicate( [ actorRepresentation ]( const FCompassEntry& entry ) { return entry.RepresentingActor == actorRepresentation; } )
		: nullptr;
}

void AKRHUD::OnActorRepresentationAdded( UKRActorRepresentation* actorRepresentation )
{
	if( !actorRepresentation || !actorRepresentation->GetShouldShowInCompass() )
	{
		return;
	}
	const AKRActorRepresentationManager* const Manager = actorRepresentation->GetActorRepresentationManager();

	FCompassEntry Entry;
	// Has to be set before the icon and effect updates, which read the materials through the
	// entry's representation.
	Entry.RepresentingActor = actorRepresentation;
	Entry.Brush = CompassPlaces::MakeImageBrush( GetDefault<UKRMapCompassSettings>()->mCompassIconSize );
	UpdateCompassEntryIcon( Entry );
	// The entry is added even without a material; a later update can still give it an icon.
	UE_CLOG(
		!Entry.Brush.GetResourceObject(), LogGame, Error, TEXT( "Missing compass material for Actor Representation %s" ), *actorRepresentation->GetFullName() );
	UpdateCompassEntryEffect( Entry );
	Entry.Text = actorRepresentation->GetRepresentationText();
	Entry.ViewDistance = CompassPlaces::GetViewDistance( *actorRepresentation );
	Entry.HeightAlignment = actorRepresentation->GetCompassHeightAlignment();
	Entry.bDynamicScale = actorRepresentation->NeedsDynamicCompassRepresentationScale();
	Entry.bDynamicText = actorRepresentation->NeedsDynamicCompassRepresentationText();
	Entry.bImportant = actorRepresentation->IsImportantCompassRepresentation();
	// Without a manager the entry counts as not filtered out. ApplyCompassFilters reads the filter
	// again once the pawn's player state changes.
	Entry.bFilteredOut = Manager && !Manager->GetCompassRepresentationTypeFilter( GetOwningPawn(), actorRepresentation->GetRepresentationType() );
	mCompassEntries.Add( MoveTemp( Entry ) );
}

void AKRHUD::OnActorRepresentationRemoved( UKRActorRepresentation* actorRepresentation )
{
	if( !actorRepresentation )
	{
		return;
	}
	if( const FCompassEntry* const Entry = FindCompassEntry( actorRepresentation ) )
	{
		// The place of the entry in the array follows from its address. Removing it shifts the
		// later entries down and keeps their order.
		mCompassEntries.RemoveAt( static_cast<int32>( Entry - mCompassEntries.GetData() ) );
	}
	else if( actorRepresentation->GetShouldShowInCompass() ) // The others never had an entry.
	{
		UE_LOG( LogGame, Warning, TEXT( "[COMPASS]: Removed called for actor: %s while not beeing an existing entry." ), *actorRepresentation->GetName() );
	}
}

void AKRHUD::OnActorRepresentationUpdated( UKRActorRepresentation* actorRepresentation )
{
	if( !actorRepresentation )
	{
		return;
	}
	FCompassEntry* const Entry = FindCompassEntry( actorRepresentation );
	if( !Entry )
	{
		OnActorRepresentationAdded( actorRepresentation );
		return;
	}
	// A hidden entry stays in the list with its old values. They are refreshed by the first update
	// that finds it shown again.
	Entry->bVisible = actorRepresentation->GetShouldShowInCompass();
	if( !Entry->bVisible )
	{
		return;
	}

	UpdateCompassEntryIcon( *Entry );
	UpdateCompassEntryEffect( *Entry );
	Entry->HeightAlignment = actorRepresentation->GetCompassHeightAlignment();
	Entry->bImportant = actorRepresentation->IsImportantCompassRepresentation();
	Entry->ViewDistance = CompassPlaces::GetViewDistance( *actorRepresentation );
	// Dynamic text is left alone because UpdateCompassData fetches it for the named entry.
	// Comparing first keeps the render data valid while the text is the same.
	if( const FText Text = actorRepresentation->GetRepresentationText(); !Entry->bDynamicText && !Text.EqualTo( Entry->Text ) )
	{
		Entry->Text = Text;
		Entry->bTextRenderDataValid = false;
	}
}

// The entry must have a representation. If that has no material, the brush keeps what it held;
// otherwise a new instance is made only when the parent differs, and the current instance then
// gets its parameters refreshed.
void AKRHUD::UpdateCompassEntryIcon( FCompassEntry& entry ) const
{
	UMaterialInterface* const Material = entry.RepresentingActor->GetRepresentationCompassMaterial();
	if( Material && !CompassPlaces::IsInstanceOf( entry.Brush, Material ) )
	{
		entry.Brush.SetResourceObject( UMaterialInstanceDynamic::Create( Material, entry.RepresentingActor ) );
	}
	if( UMaterialInstanceDynamic* const Instance = CompassPlaces::GetMaterialInstance( entry.Brush ) )
	{
		entry.RepresentingActor->UpdateRepresentationCompassMaterial( Instance, GetOwningPlayerController() );
	}
}

void AKRHUD::UpdateCompassEntryEffect( FCompassEntry& entry ) const
{
	UMaterialInterface* const Material = entry.RepresentingActor->GetRepresentationCompassEffectMaterial();
	entry.bHasEffect = Material != nullptr;
	if( !Material )
	{
		// Drops the old instance, so that one from an earlier effect is not found again later.
		entry.EffectBrush.SetResourceObject( nullptr );
		return;
	}
	// The instance is picked before the brush is rebuilt, since the new brush starts empty.
	// Rebuilding it takes over a changed effect size without losing the instance.
	UObject* const Instance = CompassPlaces::IsInstanceOf( entry.EffectBrush, Material )
		? entry.EffectBrush.GetResourceObject()
		: UMaterialInstanceDynamic::Create( Material, entry.RepresentingActor );
	entry.EffectBrush = CompassPlaces::MakeImageBrush( entry.RepresentingActor->GetRepresentationCompassEffectSize() );
	entry.EffectBrush.SetResourceObject( Instance );
}

void AKRHUD::OnActorRepresentationFiltered( ERepresentationType type, bool visible )
{
	for( FCompassEntry& Entry : mCompassEntries )
	{
		if( Entry.RepresentingActor && Entry.RepresentingActor->GetRepresentationType() == type )
		{
			// The delegate reports whether the type is shown, while the entry stores the opposite.
			Entry.bFilteredOut = !visible;
		}
	}
}

// Runs with each compass update but does its work only when the player state behind the pawn has
// changed. Filter changes in between arrive through OnActorRepresentationFiltered.
void AKRHUD::ApplyCompassFilters()
{
	APawn* const Pawn = GetOwningPawn();
	APlayerState* const State = Pawn ? Pawn->GetPlayerState() : nullptr;
	const AKRActorRepresentationManager* const Manager = AKRActorRepresentationManager::Get( GetWorld() );
	if( !Manager || State == mCompassFilterOwner.Get() )
	{
		return;
	}
	// Between two bodies there are no filters to read, so the entries added meanwhile need them with the next body.
	mCompassFilterOwner = State;
	if( !State )
	{
		return;
	}
	for( FCompassEntry& Entry : mCompassEntries )
	{
		// Cardinal directions have no representation and so are never filtered out here.
		Entry.bFilteredOut = Entry.RepresentingActor && !Manager->GetCompassRepresentationTypeFilter( Pawn, Entry.RepresentingActor->GetRepresentationType() );
	}
}

// Holds until the next update of the representation, which sets the flag from
// GetShouldShowInCompass again. A representation without an entry is ignored.
void AKRHUD::SetCompassEntryVisibility( UKRActorRepresentation* actorRepresentation, bool visible )
{
	if( FCompassEntry* const Entry = FindCompassEntry( actorRepresentation ) )
	{
		Entry->bVisible = visible;
	}
}

// The entries are marked on the next tick, not from within the culture broadcast.
void AKRHUD::OnCultureChanged() { GetWorldTimerManager().SetTimerForNextTick( this, &AKRHUD::InvalidateCachedTextDimensionsAndGlyphs ); }

void AKRHUD::InvalidateCachedTextDimensionsAndGlyphs()
{
	for( FCompassEntry& Entry : mCompassEntries )
	{
		Entry.bTextRenderDataValid = false;
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Each frame

/** Updates the distance, scale and effect of an entry, and its place on the strip. Returns false if it is not visible. The forward direction is horizontal. */
static bool UpdateCompassEntryPlace(
	FCompassEntry& entry, APlayerController& controller, const FVector& cameraLocation, const FVector& forward, float deltaSeconds )
{
	using namespace CompassPlaces;

	UKRActorRepresentation* const Representation = entry.RepresentingActor;
	// Used as it is for a cardinal direction, so the configured vector needs a length of 1 for
	// GetBearing to give the right angle.
	FVector Direction( entry.CardinalDirection.X, entry.CardinalDirection.Y, 0.0 );
	entry.Distance = entry.CardinalDistance;
	if( Representation )
	{
		const FVector Offset = Representation->GetActorLocation() - cameraLocation;
		// The direction ignores height while the distance includes it. Straight above or below the
		// camera the direction is zero, the cross product too, and the bearing comes out as 0, the
		// centre of the strip.
		Direction = Offset.GetSafeNormal2D();
		entry.Distance = static_cast<float>( Offset.Size() );
	}
	// A negative view distance means no limit.
	const bool IsTooFar = entry.ViewDistance >= 0.f && entry.ViewDistance < entry.Distance;
	if( IsTooFar || !entry.bVisible || entry.bFilteredOut )
	{
		return false;
	}

	// Scale and effect come after the checks above, so hidden entries cost no calls, but before
	// the opacity test, so they go on for entries beyond the ends of the strip.
	if( entry.bDynamicScale && Representation )
	{
		entry.Scale = Representation->CalculateCompassRepresentationScale( &controller, entry.Distance );
	}
	if( entry.bHasEffect && Representation )
	{
		entry.EffectTime += deltaSeconds;
		if( UMaterialInstanceDynamic* const Effect = GetMaterialInstance( entry.EffectBrush ) )
		{
			entry.bEffectVisible = Representation->UpdateRepresentationCompassEffectMaterial( Effect, &controller, entry.Distance, entry.EffectTime );
		}
	}

	// Maps -50 degrees to 0, straight ahead to 0.5 and 50 degrees to 1. A bearing of 25 degrees
	// gives (25 + 50) / 100 = 0.75.
	float Place = ( GetBearing( forward, Direction ) + HalfAngle ) / ( 2.f * HalfAngle );
	if( entry.bImportant )
	{
		// Something important behind the player stays at an end of the strip: a place of 2.3
		// becomes 0.99. It also skips the fading, which would make it faint there.
		Place = FMath::Clamp( Place, ImportantMargin, 1.f - ImportantMargin );
	}
	const float Alpha = entry.bImportant ? 1.f : GetAlpha( Place );
	if( Alpha <= MinVisibleAlpha )
	{
		return false;
	}
	entry.Alpha = Alpha;
	entry.Offset = Place;
	return true;
}

void AKRHUD::UpdateCompassData( float deltaSeconds )
{
	APlayerController* const Controller = GetOwningPlayerController();
	if( !Controller || !Controller->PlayerCameraManager )
	{
		return;
	}
	// Comes before the loop, which reads bFilteredOut.
	ApplyCompassFilters();

	const FVector CameraLocation = Controller->PlayerCameraManager->GetCameraLocation();
	FVector Forward = Controller->PlayerCameraManager->GetCameraRotation().Vector();
	// Flattened and normalised so that looking up or down does not change the bearings.
	Forward.Z = 0.0;
	Forward.Normalize();

	// Points into the array, so nothing in the loop may add or remove entries.
	FCompassEntry* NamedEntry = nullptr;
	float NamedDistance = 1.f; // from the centre of the strip
	for( FCompassEntry& Entry : mCompassEntries )
	{
		if( !UpdateCompassEntryPlace( Entry, *Controller, CameraLocation, Forward, deltaSeconds ) )
		{
			// Zero opacity marks the entry as hidden; its Offset keeps the last value.
			Entry.Alpha = 0.f;
			continue;
		}
		Entry.bShouldShowName = false;

		const float DistanceFromCentre = FMath::Abs( Entry.Offset - 0.5f );
		// The nearest entry to the centre wins, and on a tie the earlier one. Places 0.42 and 0.55
		// are 0.08 and 0.05 away, so the second gets the name. The limit of 0.2 equals 20 degrees
		// to either side.
		if( Entry.bCanShowName && DistanceFromCentre <= CompassPlaces::MaxNamedOffset && DistanceFromCentre < NamedDistance )
		{
			NamedEntry = &Entry;
			NamedDistance = DistanceFromCentre;
		}
	}

	if( !NamedEntry || !GetOwningPawn() )
	{
		return;
	}
	NamedEntry->bShouldShowName = true;
	if( NamedEntry->bDynamicText && NamedEntry->RepresentingActor )
	{
		// Only the named entry asks for its dynamic text, which may change with the distance, so
		// its render data is rebuilt each time.
		NamedEntry->Text = NamedEntry->RepresentingActor->GetDynamicCompassRepresentationText( Controller, NamedEntry->Distance );
		NamedEntry->bTextRenderDataValid = false;
	}
}
