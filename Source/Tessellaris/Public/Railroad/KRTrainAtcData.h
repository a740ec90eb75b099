#pragma once

#include "CoreMinimal.h"
#include "Railroad/KRRailroadPath.h"
#include "Railroad/KRRailroadSignalAspect.h"
#include "Templates/SharedPointer.h"
#include "UObject/ObjectMacros.h"
#include "UObject/WeakObjectPtrTemplates.h"
#include "KRTrainAtcData.generated.h"

class UKRRailroadTrackConnectionComponent;
struct FRailroadPathFindingResult;

/** What the last search for a path has found out about its failure. */
UENUM()
enum class EPathDiagnosticsError : uint8
{
	PDE_NoError,
	PDE_StationUnreachable,
	/** The station can only be reached past signals that face the other way. */
	PDE_StationUnreachableWithSignals,
};

/** What a self-driving train is about to do. */
UENUM()
enum class ESelfDrivingLocomotiveState : uint8
{
	SDLS_Idle,
	SDLS_FollowPath,
	SDLS_Docking,
	SDLS_DockingCompleted,
};

/** A switch, signal or station ahead of a train. Distances are in centimetres and speeds in centimetres per second. */
struct TESSELLARIS_API FTrainAtcPoint
{
	/** The far end of a track ahead. */
	TWeakObjectPtr<UKRRailroadTrackConnectionComponent> TrackConnection;
	/** The index of the point in the train's path, or -1 without a path. */
	int32 PathSegment = INDEX_NONE;
	/** The length of the tracks from the master's own up to the point. */
	float PathDistance = 0.f;
	/** The distance from the master locomotive to the point. */
	float Distance = 0.f;
	/** The mean grade of the tracks up to the point. Positive means downhill. */
	float Grade = 0.f;
	/** Set on the last relevant point of the path, where the train docks. */
	bool IsPathEnd = false;
	ERailroadSignalAspect SignalAspect = ERailroadSignalAspect::RSA_None;

	bool MustStop() const { return SignalAspect == ERailroadSignalAspect::RSA_Stop || SignalAspect == ERailroadSignalAspect::RSA_Dock; }
};

/** What automatic train control knows about the way ahead. Kept on the server only, and neither saved nor replicated. */
struct TESSELLARIS_API FTrainAtcData
{
	struct FRestrictiveSignal
	{
		TWeakObjectPtr<UKRRailroadTrackConnectionComponent> Connection;
		float Speed = 0.f;
		float Distance = 0.f;
		float Grade = 0.f;
		ERailroadSignalAspect Aspect = ERailroadSignalAspect::RSA_None;
		float StopOffset = 0.f;
	};

	struct FNextSignal
	{
		TWeakObjectPtr<UKRRailroadTrackConnectionComponent> Connection;
		int32 PathSegment = INDEX_NONE;
		float Distance = 0.f;
		ERailroadSignalAspect Aspect = ERailroadSignalAspect::RSA_None;
	};

	struct FNextSwitch
	{
		TWeakObjectPtr<UKRRailroadTrackConnectionComponent> Connection;
		float Distance = 0.f;
	};

	/** The path that the train follows, or null. */
	TSharedPtr<FRailroadPath> Path;
	/** The index in the path of the connection ahead of the master, or -1 without a path. */
	int32 CurrentPathSegment = INDEX_NONE;
	EPathDiagnosticsError PathDiagnostics = EPathDiagnosticsError::PDE_NoError;
	/** The connection ahead of the master on its track. */
	TWeakObjectPtr<UKRRailroadTrackConnectionComponent> CurrentConnection;
	float CurrentConnectionDistance = 0.f;
	/** The relevant points within sight, the nearest first. */
	TArray<FTrainAtcPoint> TargetPoints;
	float CurrentSpeed = 0.f;
	/** The speed that the train may have now. */
	float TargetSpeed = 0.f;
	/** The distance in which the air brakes stop the train from its current speed. */
	float BrakeDistance = 0.f;
	/** The nearest point within braking distance that demands a stop. */
	FRestrictiveSignal NextRestrictiveSignal;
	/** The nearest point within braking distance that shows any aspect. */
	FNextSignal NextSignal;
	/** The nearest switch that the driver can throw. */
	FNextSwitch NextSwitch;

	bool HasPath() const { return Path.IsValid() && CurrentPathSegment != INDEX_NONE; }
	/** Takes the path of a successful search, and drops the old one in any case. Returns whether there is a path now. */
	bool SetPath( const FRailroadPathFindingResult& result );
	/** Drops the path and everything known about the way ahead. */
	void ClearPath();

	/** Returns whether a train must mind this connection, because it is a facing switch or has a station or a signal. */
	static bool IsRelevantForATC( const UKRRailroadTrackConnectionComponent* connection );

	// The steps of a refresh. Those that return a bool return false if the train has left its path, or if something ahead is gone.

	/**
	 * Notes the connection that the train runs towards now, and collects the points from there on. They reach as far as the train needs them before it
	 * comes to the next track.
	 *
	 * @param range how far ahead of the train the points matter.
	 */
	bool AdvanceTargetPoints( UKRRailroadTrackConnectionComponent* connection, float range );
	/** Shortens a path that is broken ahead, and makes the next refresh collect the points again. Called when tracks or signals have changed. */
	void OnTrackGraphChanged();
	/** travelled is the distance that the master has covered on its track. */
	bool RefreshTargetPointsDistanceAndAspect( float travelled );
	void UpdateNextRestrictiveSignal( float range );
	void UpdateNextSignal( float range );
	void UpdateNextSwitch( float range );

private:
	/** Returns the index of the first point of the path that no joined tracks lead to any more, or the number of points. */
	int32 FindGapInPath() const;
	/** Moves CurrentPathSegment on to the connection. */
	bool AdvanceCurrentPathSegment( const UKRRailroadTrackConnectionComponent* connection );
};

/** The state of a train that drives by itself. */
struct TESSELLARIS_API FTrainSelfDrivingData
{
	ESelfDrivingLocomotiveState State = ESelfDrivingLocomotiveState::SDLS_Idle;
	/** The world time of the last search for a path, or 0. */
	float LastPathSearchTime = 0.f;
	/** 1 while the train accelerates and -1 while it brakes; 0 before the first decision. */
	int8 ControlMode = 0;
	/** The seconds for which the train has been standing in front of a signal that shows stop. */
	float WaitAtSignalTime = 0.f;
};
