// The static functions that put drops and crates into the world.

#include "Inventory/KRItemPickup_Spawnable.h"

#include "CollisionQueryParams.h"
#include "Engine/HitResult.h"
#include "Engine/OverlapResult.h"
#include "Engine/StaticMesh.h"
#include "Engine/World.h"
#include "Factory/KRFactorySettings.h"
#include "Inventory/KRInventoryComponent.h"
#include "Inventory/KRInventoryLibrary.h"
#include "KRGlobalSettings.h"
#include "KRLogCategories.h"
#include "Player/KRPlayerState.h"
#include "Resources/KRResourceSettings.h"

namespace
{
	/** A stack merges with a drop that is this near. */
	constexpr float DropMergeRadius = 50.f;

	/** How far below a point the ground is searched. */
	constexpr double GroundSearchDepth = 2000.0;

	/** Returns whether the stack can be dropped into the world, and warns in the caller's name if not. */
	bool CheckItemAndWorld( const TCHAR* caller, const FInventoryStack& item, const UWorld* world )
	{
		// The stack is judged before the world, so an empty stack is reported as such even when
		// the world is missing too.
		if( !item.HasItems() )
		{
			UE_LOG( LogGame, Warning, TEXT( "%s: Trying to create a item drop with a invalid item (%s)" ), caller, *GetPathNameSafe( item.Item.ItemClass ) );
			return false;
		}
		if( !IsValid( world ) )
		{
			UE_LOG( LogGame, Warning, TEXT( "%s: Trying to create a item drop (%s) in a invalid world" ), caller, *GetPathNameSafe( item.Item.ItemClass ) );
			return false;
		}
		return true;
	}

	// Judges the world alone. Both callers sort out empty stacks themselves, so one bad entry does
	// not stop the rest.
	bool CheckWorldForStacks( const UWorld* world, int32 numStacks )
	{
		UE_CLOG( !IsValid( world ), LogGame, Warning, TEXT( "CreateItemDropsInCylinder: Trying to create a %i item drops in a invalid world" ), numStacks );
		return IsValid( world );
	}

	/** Returns the rotation of something that lies flat on a surface. */
	FRotator GetSurfaceRotation( const FVector& normal )
	{
		// The hint must not be parallel to the normal, or nothing would be left of it in the
		// surface. A floor therefore takes the forward vector, and a wall the up vector.
		const bool IsMostlyFlat = FMath::Abs( normal.Z ) > FMath::Abs( normal.X ) && FMath::Abs( normal.Z ) > FMath::Abs( normal.Y );
		const FVector Hint = IsMostlyFlat ? FVector::ForwardVector : FVector::UpVector;
		// Taking away the hint's part along the normal leaves a direction within the surface. For
		// a level floor with normal (0, 0, 1), Y becomes (1, 0, 0) and X, the cross product, (0,
		// -1, 0), which is a yaw of -90 degrees.
		const FVector AxisY = ( Hint - normal * ( Hint | normal ) ).GetSafeNormal();
		return FMatrix( AxisY ^ normal, AxisY, normal, FVector::ZeroVector ).Rotator();
	}

	/** Gives the place where a line meets the ground. Without a hit, the outputs stay as they are. */
	void TraceForGround(
		const UWorld* world, const FVector& start, const FVector& end, const FCollisionQueryParams& params, FVector& out_location, FRotator& out_rotation )
	{
		FHitResult Hit;
		if( world->LineTraceSingleByChannel( Hit, start, end, ECC_WorldStatic, params ) )
		{
			out_location = Hit.ImpactPoint;
			out_rotation = GetSurfaceRotation( Hit.ImpactNormal );
		}
	}

	/** The path of a thrown stack ends at Start. From there it falls, drifting towards the point below End. */
	struct FThrowEnd
	{
		FVector Start;
		FVector End;
	};

	/** Looks for room in front of an actor: straight ahead first, then to the right and the left in turn, ever closer to the actor. */
	FThrowEnd ProbeThrow( const AActor* actor, const FVector& origin, double distance, const FCollisionQueryParams& params )
	{
		constexpr int32 NumProbes = 6;
		constexpr double MinFreeDistance = 120.0;
		constexpr double GapToObstacle = 20.0;
		const FVector Lift( 0.0, 0.0, 160.0 );

		FVector Forward = actor->GetActorForwardVector();
		FVector Side = actor->GetActorRightVector();
		FVector Target = origin + distance * Forward + Lift;
		for( int32 Probe = 0; Probe < NumProbes; ++Probe )
		{
			FHitResult Hit;
			if( !actor->GetWorld()->LineTraceSingleByChannel( Hit, origin, Target, ECC_WorldStatic, params ) )
			{
				// The way is free, so the stack starts to fall at nine tenths of it. With a
				// distance of 200 that is 180 ahead and 144 up, and it drifts towards the point
				// 200 ahead.
				return { 0.1 * origin + 0.9 * Target, Target };
			}
			// An obstacle at least 120 away leaves enough room. The stack stops 20 in front of its
			// surface, measured along the normal, and as both points are the same it falls
			// straight down. A nearer obstacle leads to the next probe.
			if( Hit.Distance >= MinFreeDistance )
			{
				const FVector BeforeObstacle = FVector( Hit.ImpactPoint ) + GapToObstacle * FVector( Hit.ImpactNormal );
				return { BeforeObstacle, BeforeObstacle };
			}

			// The factor 0.7 keeps a diagonal about as long as the straight throw: with a distance
			// of 200, 140 ahead and 140 aside make about 198.
			Target = origin + 0.7 * distance * ( Forward + Side ) + Lift;
			// Flipping the side after each target makes the probes alternate between right and
			// left.
			Side = -Side;
			if( Probe >= 2 )
			{
				Forward *= 0.4;
			}
		}
		// The actor is walled in, so the stack falls at its feet.
		return { origin, origin - 5.0 * actor->GetActorForwardVector() };
	}

	/** Returns the largest bounding radius of the stacks' meshes, or -1 when none has a mesh. */
	float GetLargestMeshRadius( const TArray<FInventoryStack>& items )
	{
		// The value -1 tells GenerateSpheresInCapsule that there is no size to lay out. It then
		// gives no candidates, and every stack takes a random place in the disc.
		float Largest = -1.f;
		for( const FInventoryStack& Stack : items )
		{
			if( const UStaticMesh* const Mesh = Stack.HasItems() ? UKRItemDescriptor::GetItemMesh( Stack.Item.ItemClass ) : nullptr )
			{
				Largest = FMath::Max( Largest, float( Mesh->GetBounds().SphereRadius ) );
			}
		}
		return Largest;
	}

	/** Takes a random one of the candidates, or picks any point of the disc when none is left. */
	FVector TakeScatterLocation( TArray<FVector>& candidates, const FVector& center, float radius )
	{
		if( candidates.IsEmpty() )
		{
			// The distance is drawn evenly along the radius and not over the area, so places lie
			// denser near the centre.
			const double Distance = FMath::FRand() * radius;
			return center + FVector( Distance, 0.0, 0.0 ).RotateAngleAxis( FMath::FRand() * 360.0, FVector::UpVector );
		}
		// A draw of exactly 1 would point behind the end: with 4 candidates it gives 4, which is
		// cut to 3.
		const int32 Index = FMath::Min( FMath::TruncToInt( FMath::FRand() * float( candidates.Num() ) ), candidates.Num() - 1 );
		const FVector Location = candidates[ Index ];
		// Taking the place out keeps a second stack from getting it. The last candidate fills the
		// hole, which does no harm, as the order means nothing to a random pick.
		candidates.RemoveAtSwap( Index, 1, false );
		return Location;
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Drops

AKRItemPickup_Spawnable* AKRItemPickup_Spawnable::BeginSpawnDrop(
	UWorld* world, TSubclassOf<AKRItemPickup_Spawnable> itemDropClass, const FInventoryStack& item, const FTransform& transform, ULevel* level, FName name )
{
	// A caller without a wish gets the class from the settings. If that is unset too, the result
	// is null.
	if( !IsValid( itemDropClass.Get() ) )
	{
		itemDropClass = GetDefault<UKRResourceSettings>()->mItemDropClass.LoadSynchronous();
	}
	if( !itemDropClass )
	{
		return nullptr;
	}

	FActorSpawnParameters Parameters;
	// Holds back construction and BeginPlay until FinishSpawning, so that the stack and any flags
	// can be set first. Every caller has to finish the drop that it gets, with the same transform.
	Parameters.bDeferConstruction = true;
	// In a crowded place the drop is nudged aside or overlaps, but it is not lost.
	Parameters.SpawnCollisionHandlingOverride = ESpawnActorCollisionHandlingMethod::AdjustIfPossibleButAlwaysSpawn;
	Parameters.OverrideLevel = level;
	Parameters.Name = name;
	// If the name is already taken, the engine picks another one. The default mode would treat
	// that as a fatal error.
	Parameters.NameMode = FActorSpawnParameters::ESpawnActorNameMode::Requested;
	AKRItemPickup_Spawnable* const Drop = world->SpawnActor<AKRItemPickup_Spawnable>( itemDropClass, transform, Parameters );
	if( Drop )
	{
		Drop->mPickupItems = item;
	}
	return Drop;
}

AKRItemPickup_Spawnable* AKRItemPickup_Spawnable::CreateItemDrop( UKRInventoryComponent* inventoryComponent, UWorld* world, const FInventoryStack& item,
	const FVector& spawnLocation, const FRotator& spawnRotation, TSubclassOf<AKRItemPickup_Spawnable> itemDropClass, ULevel* spawnLevelOverride,
	FName spawnNameOverride )
{
	if( !CheckItemAndWorld( TEXT( "CreateItemDrop" ), item, world ) )
	{
		return nullptr;
	}
	const FTransform Transform( spawnRotation, spawnLocation );
	AKRItemPickup_Spawnable* const Drop = BeginSpawnDrop( world, itemDropClass, item, Transform, spawnLevelOverride, spawnNameOverride );
	if( !Drop )
	{
		return nullptr;
	}

	// Done before FinishSpawning, so that the drop already has its body when it is constructed and
	// placed.
	Drop->ConfigureMeshComponent( item );
	Drop->FinishSpawning( Transform );
	if( inventoryComponent )
	{
		// Set only after spawning has finished, so BeginPlay cannot rely on it. Without an
		// inventory the field keeps its default.
		Drop->mLastPlayerToHoldThisItem = inventoryComponent->GetOwningPlayerState();
	}
	return Drop;
}

AKRItemPickup_Spawnable* AKRItemPickup_Spawnable::CreateItemDrop( UKRInventoryComponent* inventoryComponent, const FInventoryStack& item,
	const FVector& spawnLocation, const FRotator& spawnRotation, TSubclassOf<AKRItemPickup_Spawnable> itemDropClass, ULevel* spawnLevelOverride,
	FName spawnNameOverride )
{
	// Without an inventory there is no world either, and the overload below warns and returns
	// null.
	UWorld* const World = inventoryComponent ? inventoryComponent->GetWorld() : nullptr;
	return CreateItemDrop( inventoryComponent, World, item, spawnLocation, spawnRotation, itemDropClass, spawnLevelOverride, spawnNameOverride );
}

AKRItemPickup_Spawnable* AKRItemPickup_Spawnable::FindDropToMergeWith( const UWorld* world, const FInventoryStack& item, const FVector& center, float radius )
{
	// Items with state are not merged, neither as the new stack nor, further down, as the drop
	// that lies there, because one stack could not keep the states of both.
	if( item.Item.HasState() )
	{
		return nullptr;
	}
	TArray<FOverlapResult> Overlaps;
	// Searches everything except world static objects, so a drop can be found only while its
	// collision has another object type.
	world->OverlapMultiByObjectType( Overlaps, center, FQuat::Identity, FCollisionObjectQueryParams( FCollisionObjectQueryParams::InitType::AllDynamicObjects ),
		FCollisionShape::MakeSphere( radius ) );

	const int64 StackSize = UKRItemDescriptor::GetStackSize( item.Item.ItemClass );
	for( const FOverlapResult& Overlap : Overlaps )
	{
		AKRItemPickup_Spawnable* const Drop = Cast<AKRItemPickup_Spawnable>( Overlap.GetActor() );
		// The sum has to fit into one stack. With a stack size of 100 and 30 new items, a drop of
		// 70 is accepted and one of 71 is not. A new stack above the stack size makes the right
		// side negative and finds no partner. The first match wins, not the nearest.
		if( Drop && Drop->mPickupItems.Item.IsOf( item.Item.ItemClass ) && !Drop->mPickupItems.Item.HasState()
			&& Drop->GetNumItems() <= StackSize - item.NumItems )
		{
			return Drop;
		}
	}
	return nullptr;
}

AKRItemPickup_Spawnable* AKRItemPickup_Spawnable::AddItemToWorldStackAtLocation( UKRInventoryComponent* inventoryComponent, const FInventoryStack& item,
	const FVector& spawnLocation, const FRotator& spawnRotation, TSubclassOf<AKRItemPickup_Spawnable> itemDropClass )
{
	UWorld* const World = inventoryComponent ? inventoryComponent->GetWorld() : nullptr;
	if( !CheckItemAndWorld( TEXT( "AddItemToWorldStackAtLocation" ), item, World ) )
	{
		return nullptr;
	}
	if( AKRItemPickup_Spawnable* const Drop = FindDropToMergeWith( World, item, spawnLocation, DropMergeRadius ) )
	{
		// The drop that was found keeps its place, rotation and class. The caller's wishes for
		// these count only when a new drop is made.
		Drop->SetNumItems( Drop->GetNumItems() + item.NumItems );
		return Drop;
	}
	return CreateItemDrop( inventoryComponent, World, item, spawnLocation, spawnRotation, itemDropClass );
}

void AKRItemPickup_Spawnable::CreateItemDropsInCylinder( UWorld* world, const TArray<FInventoryStack>& items, FVector aroundLocation, float sphereRadius,
	const TArray<AActor*>& actorsToIgnore, TArray<AKRItemPickup_Spawnable*>& out_itemDrops, TSubclassOf<AKRItemPickup_Spawnable> itemDropClass )
{
	if( !CheckWorldForStacks( world, items.Num() ) )
	{
		return;
	}

	TArray<FVector> Candidates;
	// Places are spaced for the largest mesh, so that every stack fits any of them. The result is
	// not needed: when nothing fits, the list stays empty and TakeScatterLocation falls back to
	// random points.
	GenerateSpheresInCapsule( aroundLocation, sphereRadius, GetLargestMeshRadius( items ), Candidates );

	for( const FInventoryStack& Stack : items )
	{
		if( !Stack.HasItems() )
		{
			UE_LOG( LogGame, Warning, TEXT( "CreateItemDropsInCylinder: Trying to create a item drops with a invalid item (%s), ignoring that instance" ),
				*GetPathNameSafe( Stack.Item.ItemClass ) );
			continue;
		}
		// Drops made earlier are ignored by the ground search, so that the next one lands on the
		// ground and not on top of them. The same goes for anything the caller already had in
		// out_itemDrops.
		TArray<AActor*> Ignored( out_itemDrops );
		Ignored.Append( actorsToIgnore );

		FVector Location;
		// The search leaves the rotation alone when it finds no ground, so it needs a value
		// beforehand.
		FRotator Rotation = FRotator::ZeroRotator;
		FindGroundLocationAndRotation( world, TakeScatterLocation( Candidates, aroundLocation, sphereRadius ), Ignored, Location, Rotation );

		const FTransform Transform( Rotation, Location );
		AKRItemPickup_Spawnable* const Drop = BeginSpawnDrop( world, itemDropClass, Stack, Transform );
		if( Drop )
		{
			// Has to stand between the two halves of spawning, because BeginPlay reads the flag.
			Drop->mPlaySpawnEffect = true;
			Drop->FinishSpawning( Transform );
		}
		// A failed spawn is added as null, so the caller has to test the entries.
		out_itemDrops.Add( Drop );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Crates

void AKRItemPickup_Spawnable::SpawnInventoryCrate( UWorld* world, const TArray<FInventoryStack>& items, FVector location, const TArray<AActor*>& actorsToIgnore,
	AKRCrate*& out_crate, EKRCrateType crateType, TSubclassOf<AKRCrate> crateClass )
{
	if( !CheckWorldForStacks( world, items.Num() ) )
	{
		return;
	}
	if( !IsValid( crateClass.Get() ) )
	{
		crateClass = UKRGlobalSettings::GetFactorySettingsCDO()->mInventoryDropCrate;
	}

	FVector GroundLocation;
	FRotator GroundRotation = FRotator::ZeroRotator;
	FindGroundLocationAndRotation( world, location, actorsToIgnore, GroundLocation, GroundRotation );
	const FTransform Transform( GroundRotation, GroundLocation );

	AKRCrate* const Crate = world->SpawnActorDeferred<AKRCrate>(
		crateClass, Transform, nullptr, nullptr, ESpawnActorCollisionHandlingMethod::AdjustIfPossibleButAlwaysSpawn );
	// Assigned before the test, so a failed spawn gives the caller null. When the world is
	// missing, the function has returned earlier and out_crate keeps its old value.
	out_crate = Crate;
	if( !Crate )
	{
		return;
	}

	// An entry with a negative count would shrink the stack that it is merged into, and so the crate.
	const TArray<FInventoryStack> Stacks = items.FilterByPredicate( []( const FInventoryStack& stack ) { return stack.HasItems(); } );
	// The merged copy serves only to count the slots. What goes into the crate is the filtered
	// list.
	TArray<FInventoryStack> Consolidated = Stacks;
	UKRInventoryLibrary::ConsolidateInventoryItems( Consolidated );
	// What players have gathered never needs nearly as many slots. The stacks of a damaged save may.
	constexpr int32 MaxNumSlots = 100000;
	// The size has to be set before AddStacks runs, or the stacks might not find enough slots.
	Crate->GetInventory()->SetDefaultSize( FMath::Min( UKRInventoryLibrary::GetMinNumSlotsForItems( Consolidated ), MaxNumSlots ) );
	Crate->SetCrateType( crateType );
	Crate->FinishSpawning( Transform );

	// Adding is opened just for this filling and closed right after it.
	Crate->SetAllowAddingItems( true );
	Crate->GetInventory()->AddStacks( Stacks );
	Crate->SetAllowAddingItems( false );
}

// ---------------------------------------------------------------------------------------------------------------------
// Where items land

void AKRItemPickup_Spawnable::FindGroundLocationAndRotation(
	UWorld* world, const FVector& fromLocation, const TArray<AActor*>& actorsToIgnore, FVector& out_location, FRotator& out_rotation )
{
	// The search begins above the point, so that a point slightly inside the ground still finds
	// the surface. For a height of 100 the line runs from 300 down to -1900.
	constexpr double GroundSearchHeight = 200.0;

	// This is the answer when there is no world or no ground. The rotation has no such fallback
	// and keeps the caller's value.
	out_location = fromLocation;
	if( world )
	{
		FCollisionQueryParams Params;
		Params.AddIgnoredActors( actorsToIgnore );
		TraceForGround( world, fromLocation + FVector( 0.0, 0.0, GroundSearchHeight ), fromLocation - FVector( 0.0, 0.0, GroundSearchDepth ), Params,
			out_location, out_rotation );
	}
}

void AKRItemPickup_Spawnable::FindGroundLocationAndRotation(
	const UObject* worldContext, const FVector& fromLocation, const TArray<AActor*>& actorsToIgnore, FVector& out_location, FRotator& out_rotation )
{
	FindGroundLocationAndRotation( worldContext ? worldContext->GetWorld() : nullptr, fromLocation, actorsToIgnore, out_location, out_rotation );
}

void AKRItemPickup_Spawnable::FindGroundLocationInfrontOfActor(
	const AActor* sourceActor, float offsetLength, const FInventoryStack& item, FVector& out_location, FRotator& out_rotation )
{
	// If the actor or the stack is unfit, both outputs stay untouched.
	const UWorld* const World = IsValid( sourceActor ) ? sourceActor->GetWorld() : nullptr;
	if( !CheckItemAndWorld( TEXT( "FindGroundLocationInfrontOfActor" ), item, World ) )
	{
		return;
	}

	FVector Center, Extent;
	sourceActor->GetActorBounds( true, Center, Extent );
	// Only colliding components count for the bounds. An actor without any yields a zero centre,
	// and its own location stands in.
	if( Center.IsZero() )
	{
		Center = sourceActor->GetActorLocation();
	}
	// With a half height of 90, the hip lies 18 below the centre and the shoulder 72 above it.
	const FVector Hip = Center - FVector( 0.0, 0.0, 0.2 * Extent.Z );

	// Looks for a drop to join before it looks for free ground, so that repeated drops gather in
	// one stack. With an offset of 200 the centre is 28 below the hip and the radius 250.
	const FVector SearchCenter = Hip - FVector( 0.0, 0.0, 0.14 * offsetLength );
	if( const AKRItemPickup_Spawnable* const Drop = FindDropToMergeWith( World, item, SearchCenter, DropMergeRadius + offsetLength ) )
	{
		out_location = Drop->GetActorLocation();
		out_rotation = Drop->GetActorRotation();
		return;
	}

	FCollisionQueryParams Params;
	Params.AddIgnoredActor( sourceActor );
	const FVector Shoulder = Center + FVector( 0.0, 0.0, 0.8 * Extent.Z );
	const FThrowEnd Throw = ProbeThrow( sourceActor, Shoulder, offsetLength, Params );

	const double HipHeight = Hip.Z - sourceActor->GetActorLocation().Z;
	// Adding the rise of the throw makes the line end at nearly the same level however high the
	// fall begins. With the hip 18 below the actor's location and a start 144 above the shoulder,
	// the depth is 2018 + 144 = 2162.
	const double FallDepth = ( GroundSearchDepth - HipHeight ) + ( Throw.Start.Z - Shoulder.Z );
	// Where no ground is found, the stack appears at the shoulder.
	out_location = Shoulder;
	TraceForGround( World, Throw.Start, Throw.End - FVector( 0.0, 0.0, FallDepth ), Params, out_location, out_rotation );
}

bool AKRItemPickup_Spawnable::GenerateSpheresInCapsule( const FVector& center, float radius, float sphereRadius, TArray<FVector>& out_locations )
{
	// Without a size there is nothing to lay out. That counts as success, with no locations added.
	if( sphereRadius <= 0.f )
	{
		return true;
	}
	// Written as a negation so that a radius that is not a number is refused as well.
	if( !( sphereRadius <= radius ) )
	{
		return false;
	}

	// Offsets are given in sphere radii.
	const auto Add = [ & ]( double x, double y ) { out_locations.Add( center + FVector( x, y, 0.0 ) * sphereRadius ); };
	// The ratio of the radii equals that of the diameters, so this is how many spheres fit side by
	// side across the middle.
	const int32 NumAcross = FMath::FloorToInt( radius / sphereRadius );
	// The row loop below adds no rows for fewer than four across, so two and three would get a
	// single row. The fixed patterns give them 4 and 7 places instead.
	if( NumAcross == 2 || NumAcross == 3 )
	{
		static const FVector2D Cross[] = { { -1, 0 }, { 1, 0 }, { 0, -1 }, { 0, 1 } };
		static const FVector2D Honeycomb[] = { { -1, -1 }, { 1, -1 }, { -1.5, 0 }, { 0, 0 }, { 1.5, 0 }, { -1, 1 }, { 1, 1 } };
		for( const FVector2D& Offset : NumAcross == 2 ? MakeArrayView( Cross ) : MakeArrayView( Honeycomb ) )
		{
			Add( Offset.X, Offset.Y );
		}
		return true;
	}

	// One row goes through the centre. The others lie in pairs on both sides of it, each one sphere shorter than the last.
	for( int32 Column = 0; Column < NumAcross; ++Column )
	{
		// Centres lie one diameter, or two radii, apart and evenly around the middle: five across
		// give -4, -2, 0, 2 and 4. A single sphere gets 0, the centre itself.
		Add( 2 * Column - ( NumAcross - 1 ), 0 );
	}
	// The second condition keeps a row's outer edge within the radius. With a radius of 500 and
	// spheres of 100, rows 1 and 2 pass with edges at 300 and 500. They add 2 x 4 and 2 x 3 places
	// to the middle five, 19 in all.
	for( int32 Row = 1; Row <= NumAcross - 3 && float( 2 * Row + 1 ) * sphereRadius <= radius; ++Row )
	{
		const int32 NumInRow = NumAcross - Row;
		for( int32 Column = 0; Column < NumInRow; ++Column )
		{
			Add( 2 * Column - ( NumInRow - 1 ), 2 * Row );
			Add( 2 * Column - ( NumInRow - 1 ), -2 * Row );
		}
	}
	return true;
}
