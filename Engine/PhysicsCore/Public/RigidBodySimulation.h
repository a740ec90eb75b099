#pragma once

#include "SpatialScene.h"

/** How a simulated body reacts to forces. */
struct FRigidBodySettings
{
	double Mass = 0; // In kilograms. With 0, the body weighs as much as its volume of water.
	double LinearDamping = 0; // The share of its velocity that the body loses per second.
	double AngularDamping = 0;
	bool bGravity = true;
};

/**
 * Moves some bodies of a spatial scene as rigid bodies, which collide with each other and with the rest of the scene.
 *
 * A step only looks at the bodies that are awake and at what is near them, so its cost does not depend on the size of the scene. A body that has
 * come to rest sleeps until it is moved, pushed or hit by another simulated body, or until what it lies on changes.
 *
 * Bodies are named by their number in the scene, and the simulation follows every change to them there. Units are centimetres, seconds, kilograms
 * and radians. Game thread only.
 */
class PHYSICSCORE_API FRigidBodySimulation
{
public:
	/**
	 * The scene must outlive the simulation, which becomes its change listener. The function returns the velocity with which an obstacle, a body that is
	 * not simulated, takes along a simulated body that touches it. Without the function, obstacles have none. An obstacle has only one velocity in a
	 * step: if the function returns zero for some of the bodies near it, the others decide.
	 */
	explicit FRigidBodySimulation(FSpatialScene& Scene, TFunction<FVector(int32 Obstacle, int32 Body)> GetObstacleVelocity = nullptr);
	~FRigidBodySimulation();

	/** Starts to simulate a body, or changes its settings. Does nothing for a body without volume, such as a plane or a height field. */
	void Simulate(int32 Body, const FRigidBodySettings& Settings);
	/** Leaves a body where it is from now on. Does nothing if it is not simulated. */
	void StopSimulating(int32 Body);
	bool IsSimulated(int32 Body) const;

	/** These functions take simulated bodies only. Velocities are those of the centre of mass, and values that are not finite are ignored. */
	double GetMass(int32 Body) const;
	FVector GetLinearVelocity(int32 Body) const;
	FVector GetAngularVelocity(int32 Body) const;
	void SetLinearVelocity(int32 Body, const FVector& Velocity);
	void SetAngularVelocity(int32 Body, const FVector& Velocity);
	bool IsAwake(int32 Body) const;
	void Wake(int32 Body);
	/** Stops a body and puts it to sleep at once. */
	void Sleep(int32 Body);

	/** These functions take simulated bodies only, and points in world space. */
	FVector GetCenterOfMass(int32 Body) const;
	FVector GetVelocityAt(int32 Body, const FVector& Point) const;
	void AddImpulseAt(int32 Body, const FVector& Impulse, const FVector& Point);
	/** Returns the impulse that changes the velocity of a point by one unit along a direction. */
	double GetEffectiveMassAt(int32 Body, const FVector& Point, const FVector& Direction) const;

	/**
	 * Advances the simulation and moves the bodies in the scene. Returns the bodies that have moved.
	 * @param SecondsLeft The rest of the frame after this step. The bodies that are not simulated are already where they will be at its end.
	 */
	TArray<int32> Step(double DeltaSeconds, double GravityZ, double SecondsLeft = 0);

private:
	struct FImpl;
	TUniquePtr<FImpl> Impl;
};
