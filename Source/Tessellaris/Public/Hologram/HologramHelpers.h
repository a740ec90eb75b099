#pragma once

#include "Buildables/KRClearanceData.h"
#include "Buildables/KRFoundationSide.h"
#include "CoreMinimal.h"
#include "Engine/EngineTypes.h"
#include "UObject/ObjectPtr.h"

class AActor;
class AKRBuildable;
class UKRConnectionComponent;
class UMaterialInterface;
class UMeshComponent;
class USceneComponent;
class UStaticMesh;
class UStaticMeshComponent;
class UWorld;
struct FHitResult;
struct FItemAmount;
struct FKRAttachmentPoint;

/** Collision channels of the project's configuration. */
namespace KRCollisionChannel
{
	inline constexpr ECollisionChannel Clearance = ECC_GameTraceChannel4;
	inline constexpr ECollisionChannel BuildGun = ECC_GameTraceChannel5;
	inline constexpr ECollisionChannel Hologram = ECC_GameTraceChannel10;
	inline constexpr ECollisionChannel BlueprintProxy = ECC_GameTraceChannel14;
	inline constexpr ECollisionChannel WireMesh = ECC_GameTraceChannel16;
}

/** The geometry, the queries and the visual aids that holograms and the build gun share. */
struct TESSELLARIS_API FHologramHelpers
{
	/** The tag of a building's meshes that its hologram leaves out. */
	static const FName HologramIgnoreTag;

	/** Returns whether the console variable KRHologram.Debug is set. */
	static bool IsDebugEnabled();

	// --- Angles, in degrees ---

	/** Returns the angle between two unit vectors, from 0 to 180. */
	static float GetAngleBetween( const FVector& a, const FVector& b );

	/** Returns how far the horizontal line from a to b turns from the direction, modulo a right angle. */
	static float FindRightAngleBetweenLocations( const FVector& a, const FVector& b, const FVector& direction );

	/** Returns the angle between a unit vector and the world's X axis. It is negative unless the vector has a positive Y. */
	static float GetSignedAngleFromWorldForward( const FVector& direction );

	// --- The height of a pole ---

	/**
	 * Returns how far above the pole's foot the line of the aim passes at the pole's distance, whatever it hits; the caller clamps it. The result is 0
	 * if the aim is vertical, is at a right angle to the pole's direction, or starts directly above or below the foot.
	 */
	static float CalcPoleHeight( const FHitResult& aimResult, const FVector& poleLocation );

	/** Returns the same height, and an offset that grows as the aim turns to the left of the pole. Both are 0 for a pole within 1 unit of the viewer. */
	static float CalcPoleHeightAndHorisontalOffset( float& out_horisontalOffset, const FHitResult& aimResult, const FVector& poleLocation );

	/** Returns the height of CalcPoleHeight, unless the aim hits something on its way to the pole: then the height of that hit above the foot. */
	static float CalcAimedHeight( const FHitResult& aimResult, const FVector& poleLocation );

	// --- Cost ---

	/** Merges amounts into a cost, in which the item classes keep the order of their first appearance. */
	static void AddToCost( TArray<FItemAmount>& cost, const TArray<FItemAmount>& amounts, int64 multiplier = 1 );

	// --- Clearance ---

	/** Returns whether the user has chosen to see clearance boxes at all times. */
	static bool WantsClearanceShown();

	/** Returns the clearance boxes of an object; none if it is null or does not implement the clearance interface. */
	static TArray<FKRClearanceData> GetClearanceDataOf( const UObject* object );

	/** Return the box around the valid clearance boxes, in the space of their owner; an invalid box if there is none. */
	static FBox CreateBoxFromCombinedClearanceData( const TArray<FKRClearanceData>& data, bool skipExcludedForSnapping );
	static FBox CreateBoxFromCombinedClearanceData( const TArray<const FKRClearanceData*>& data, bool skipExcludedForSnapping );

	/** Returns the box around a cube of minExtent and the clearance, scaled about the origin. The clearance may be invalid. */
	static FBox GetSearchBounds( const FBox& clearance, double scale, double minExtent );

	// --- Queries. An abstract instance counts as the actor that owns it. ---

	static AActor* GetHitActor( const FHitResult& hit );

	/** Returns the side of the actor that faces most nearly along the hit's normal. */
	static FFoundationSideNormal FindHitSide( const AActor& actor, const FHitResult& hit );

	/** Returns the live actors in a box, each once and in the order of the query. */
	static TArray<AActor*> FindOverlappingActors(
		const UWorld& world, FName profile, const FVector& centre, const FQuat& rotation, const FVector& extent, const TArray<AActor*>& ignoredActors );

	/** Returns whether the actor exists and is no dismantled building, which only dissolves. Unlike AKRBuildable::GetIsDismantled, this also works on clients. */
	static bool IsStanding( const AActor* actor );

	/**
	 * Returns whether a hologram's own connection is near enough to be linked with what it is snapped to; true if that is null. A construct message
	 * names the place and the snaps independently, so a forged one could otherwise link ports across the world.
	 */
	static bool IsWithinLinkReach( const USceneComponent& ownConnection, const USceneComponent* snapped, float extraReach = 0.f );
	static bool IsWithinLinkReach( const FVector& ownLocation, const FVector& snappedLocation, float extraReach = 0.f );

	/** Returns the transform of an actor, which may stand for a lightweight. */
	static FTransform GetInstanceActorTransform( const AActor& actor );

	// --- Meshes. Each is attached and registered, and the caller keeps or destroys it. ---

	/** Makes a new, attached mesh a part of a hologram's looks. The first is for a default subobject, and does not register it. */
	static void MarkAsHologramMesh( UMeshComponent& mesh );
	static void RegisterAsHologramMesh( UMeshComponent& mesh );

	/** Creates an empty, movable hologram mesh of a class, without collision or shadow. Its outer is the parent's actor. */
	static UStaticMeshComponent* CreateHologramMesh( USceneComponent& parent, UClass* meshClass );

	/** Destroys the last meshes of a pool, or appends new ones from CreateHologramMesh, until it has num. The others stay as they are. */
	template<class T> static void ResizeMeshPool( TArray<TObjectPtr<T>>& pool, int32 num, USceneComponent& parent )
	{
		while( pool.Num() > num )
		{
			pool.Pop( EAllowShrinking::No )->DestroyComponent();
		}
		while( pool.Num() < num )
		{
			pool.Add( static_cast<T*>( CreateHologramMesh( parent, T::StaticClass() ) ) );
		}
	}

	/** Makes a marker show through whatever stands before it. */
	static void DrawOnTop( UMeshComponent& mesh );

	/** Creates a marker without collision that is drawn on top. The parent is also its outer. */
	static UStaticMeshComponent* CreateMarkerMesh(
		USceneComponent& parent, UStaticMesh* mesh, UMaterialInterface* material, const FTransform& relativeTransform, const TArray<FName>& tags );

	/** Creates a mesh that shows a box around the transform. Returns null without a live parent. */
	static UStaticMeshComponent* CreateBoxMeshComponent( USceneComponent* parent, const FTransform& transform, const FVector& extent );

	/** Returns where the arrow of a connection lies, relative to the connection. It points along the flow. */
	static FTransform GetConnectionArrowTransform( bool isOutput, float height );

	/** Creates that arrow for a conveyor connection. */
	static UStaticMeshComponent* CreateConnectionRepresentation( UKRConnectionComponent* connection, bool isOutput, float height );

	/** Creates the marker of one of a building's attachment points. */
	static UStaticMeshComponent* CreateAttachmentPointRepresentation( const FKRAttachmentPoint* point, AKRBuildable* buildable );
};
