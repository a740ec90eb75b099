#include "RigidBodySimulation.h"

#include "BulletShape.h"
#include "Containers/Map.h"

#include <btBulletDynamicsCommon.h>

namespace
{
	constexpr double WaterKilogramsPerCubicUnit = 0.001;
	constexpr double SurfaceFriction = 0.8; // Bullet multiplies the values of the two surfaces that touch.
	constexpr double RollingFriction = 0.01;
	constexpr double RestingLinearSpeed = 5;
	constexpr double RestingAngularSpeed = 0.25;
	constexpr double NeighbourMargin = 10;
	constexpr double MaxSubStepSeconds = 1.0 / 60.0;
	constexpr double MaxSinkShare = 0.4; // In one sub-step, a body moves at most this share of the way from its surface to its middle.
	constexpr int32 MaxSubSteps = 32;

	/** A body of the scene that simulated bodies collide with. Bullet knows it only while one of them is near. */
	struct FObstacle
	{
		FObstacle(const FSpatialScene& Scene, int32 Body)
			: Info(Scene.GetInfo(Body))
			, Shape(Scene.GetSharedGeometry(Body), Scene.GetTransform(Body).GetScale3D())
			, FinalTransform(Shape.ToCenterOfMass(Scene.GetTransform(Body)))
		{
			Object.setCollisionShape(Shape.Get());
			Object.setWorldTransform(FinalTransform);
			Object.setFriction(SurfaceFriction);
			Object.setCollisionFlags(btCollisionObject::CF_KINEMATIC_OBJECT); // Bullet reads no velocity from static objects.
			Object.setActivationState(ISLAND_SLEEPING);
			Object.setUserPointer(&Info);
		}

		FSpatialBodyInfo Info;
		FBulletShape Shape;
		btTransform FinalTransform; // At the end of the frame.
		btRigidBody Object{ 0, nullptr, nullptr };
		uint64 LastNeededStep = 0;
	};

	/** A simulated body. Bullet knows it only while it is awake, or near one that is. */
	struct FRigidBody
	{
		FSpatialBodyInfo Info;
		FRigidBodySettings Settings;
		TUniquePtr<FBulletShape> Shape;
		btRigidBody Object{ 1, nullptr, nullptr };
		TArray<int32> Neighbours; // The bodies that were near it in its last step.

		FTransform GetTransform() const { return Shape->FromCenterOfMass(Object.getCenterOfMassTransform()); }
		double GetSpeed() const { return BulletUnits::FromMetres(Object.getLinearVelocity()).Size(); }

		void ApplySettings()
		{
			const double Mass = Settings.Mass > 0 ? Settings.Mass : FMath::Max(Shape->GetVolume() * WaterKilogramsPerCubicUnit, 0.001);
			btVector3 Inertia;
			Shape->Get()->calculateLocalInertia(Mass, Inertia);
			Object.setCollisionShape(Shape->Get());
			Object.setMassProps(Mass, Inertia);
			Object.updateInertiaTensor();
			Object.setDamping(1 - std::exp(-Settings.LinearDamping), 1 - std::exp(-Settings.AngularDamping));
			Object.setFriction(SurfaceFriction);
			Object.setRollingFriction(RollingFriction);
			Object.setSpinningFriction(RollingFriction);
			Object.setSleepingThresholds(RestingLinearSpeed * BulletUnits::MetresPerUnit, RestingAngularSpeed);
			Object.setFlags(Object.getFlags() | BT_DISABLE_WORLD_GRAVITY);
			Object.setUserPointer(&Info);
		}
	};

	/** Lets two bodies collide if they block each other, belong to different actors, and one of them is simulated. */
	struct FBlockingPairFilter final : btOverlapFilterCallback
	{
		virtual bool needBroadphaseCollision(btBroadphaseProxy* ProxyA, btBroadphaseProxy* ProxyB) const override
		{
			const auto* const ObjectA = static_cast<const btCollisionObject*>(ProxyA->m_clientObject);
			const auto* const ObjectB = static_cast<const btCollisionObject*>(ProxyB->m_clientObject);
			const auto& A = *static_cast<const FSpatialBodyInfo*>(ObjectA->getUserPointer());
			const auto& B = *static_cast<const FSpatialBodyInfo*>(ObjectB->getUserPointer());
			return !(ObjectA->isKinematicObject() && ObjectB->isKinematicObject()) && (A.OwnerId != B.OwnerId || A.OwnerId == 0)
				&& A.Responses.Get(B.ObjectType) == ESpatialResponse::Block && B.Responses.Get(A.ObjectType) == ESpatialResponse::Block;
		}
	};

	/** Bullet's default pools take megabytes for each world. It falls back to the heap when a pool is full. */
	btDefaultCollisionConstructionInfo MakeSmallPools()
	{
		btDefaultCollisionConstructionInfo Pools;
		Pools.m_defaultMaxPersistentManifoldPoolSize = 256;
		Pools.m_defaultMaxCollisionAlgorithmPoolSize = 512;
		return Pools;
	}
}

struct FRigidBodySimulation::FImpl
{
	FSpatialScene& Scene;
	TFunction<FVector(int32 Obstacle, int32 Body)> GetObstacleVelocity;
	TMap<int32, TUniquePtr<FRigidBody>> Bodies;
	TMap<int32, TUniquePtr<FObstacle>> Obstacles;
	TArray<int32> InWorld; // The simulated bodies that Bullet knows. Between steps, these are the ones that are awake.
	TMap<int32, TArray<int32>> SleepersNear; // For a body of the scene, the sleeping bodies that may lie on it.
	uint64 NumSteps = 0;

	// The world is declared last and so destroyed first, because its destructor uses the others.
	btDefaultCollisionConfiguration Configuration{ MakeSmallPools() };
	btCollisionDispatcher Dispatcher{ &Configuration };
	FBlockingPairFilter PairFilter;
	btDbvtBroadphase Broadphase;
	btSequentialImpulseConstraintSolver Solver;
	btDiscreteDynamicsWorld World{ &Dispatcher, &Broadphase, &Solver, &Configuration };

	FImpl(FSpatialScene& InScene, TFunction<FVector(int32 Obstacle, int32 Body)>&& InGetObstacleVelocity)
		: Scene(InScene)
		, GetObstacleVelocity(MoveTemp(InGetObstacleVelocity))
	{
		Broadphase.getOverlappingPairCache()->setOverlapFilterCallback(&PairFilter);
		World.setForceUpdateAllAabbs(false);
	}

	FRigidBody& Get(int32 Body) const { return *Bodies.FindChecked(Body); }

	void EnterWorld(int32 Body)
	{
		FRigidBody& Rigid = Get(Body);
		if (!Rigid.Object.isInWorld())
		{
			ForgetNeighbours(Body);
			World.addRigidBody(&Rigid.Object);
			InWorld.Add(Body);
		}
	}

	void LeaveWorld(int32 Body)
	{
		if (InWorld.Remove(Body) > 0)
		{
			World.removeRigidBody(&Get(Body).Object);
		}
	}

	void Wake(int32 Body)
	{
		EnterWorld(Body);
		Get(Body).Object.activate(true);
	}

	void PutToSleep(int32 Body)
	{
		LeaveWorld(Body);
		for (const int32 Neighbour : Get(Body).Neighbours)
		{
			SleepersNear.FindOrAdd(Neighbour).Add(Body);
		}
	}

	void ForgetNeighbours(int32 Body)
	{
		for (const int32 Neighbour : Get(Body).Neighbours)
		{
			TArray<int32>* const Sleepers = SleepersNear.Find(Neighbour);
			if (Sleepers && Sleepers->Remove(Body) > 0 && Sleepers->IsEmpty())
			{
				SleepersNear.Remove(Neighbour);
			}
		}
		Get(Body).Neighbours.Reset();
	}

	void WakeSleepersNear(int32 Body)
	{
		for (const int32 Sleeper : SleepersNear.FindRef(Body))
		{
			Wake(Sleeper);
		}
	}

	void RemoveBody(int32 Body)
	{
		if (Bodies.Contains(Body))
		{
			LeaveWorld(Body);
			ForgetNeighbours(Body);
			Bodies.Remove(Body);
		}
	}

	void RemoveObstacle(int32 Body)
	{
		if (const TUniquePtr<FObstacle>* const Obstacle = Obstacles.Find(Body))
		{
			World.removeCollisionObject(&(*Obstacle)->Object);
			Obstacles.Remove(Body);
		}
	}

	/** Gives a simulated body the shape, responses and transform that it has in the scene. Returns whether any of them differed. */
	bool FollowScene(int32 Body)
	{
		FRigidBody& Rigid = Get(Body);
		const FTransform Transform = Scene.GetTransform(Body);
		const FSpatialBodyInfo& Info = Scene.GetInfo(Body);
		if (!Rigid.Shape->IsMadeFrom(Scene.GetGeometry(Body), Transform.GetScale3D()) || Info.Responses != Rigid.Info.Responses
			|| Info.ObjectType != Rigid.Info.ObjectType)
		{
			LeaveWorld(Body);
			Rigid.Info = Info;
			Rigid.Shape = MakeUnique<FBulletShape>(Scene.GetSharedGeometry(Body), Transform.GetScale3D());
			Rigid.ApplySettings();
		}
		else if (Rigid.GetTransform().Equals(Transform, 1.e-5))
		{
			return false;
		}
		Rigid.Object.setCenterOfMassTransform(Rigid.Shape->ToCenterOfMass(Transform));
		return true;
	}

	void OnSceneChanged(int32 Body, bool bRemoved)
	{
		if (bRemoved)
		{
			RemoveBody(Body);
		}
		else if (Bodies.Contains(Body))
		{
			if (!FollowScene(Body))
			{
				return; // The simulation itself has moved the body.
			}
			Wake(Body);
		}
		RemoveObstacle(Body);
		WakeSleepersNear(Body);
	}

	/** Returns the filter for what a body collides with. It refers to the body. */
	static FSpatialFilter MakeFilter(const FRigidBody& Rigid)
	{
		FSpatialFilter Filter;
		Filter.bForPhysics = true;
		Filter.bIgnoreOverlaps = true;
		Filter.Channel = Rigid.Info.ObjectType;
		Filter.Responses = Rigid.Info.Responses;
		Filter.IgnoredComponents = MakeArrayView(&Rigid.Info.ComponentId, 1);
		return Filter;
	}

	/** Puts a body back that has been pressed through a landscape, which has no thickness and would not push it up again. */
	void KeepAboveLandscape(int32 Body)
	{
		FRigidBody& Rigid = Get(Body);
		const FVector Old = BulletUnits::FromMetres(Rigid.Shape->ToCenterOfMass(Scene.GetTransform(Body)).getOrigin());
		const FVector New = BulletUnits::FromMetres(Rigid.Object.getCenterOfMassPosition());
		FSpatialFilter Filter = MakeFilter(Rigid);
		Filter.bFindInitialOverlaps = false;
		FSpatialHit Hit;
		if (!Scene.LineTraceSingle(Hit, Old, New, Filter) || Scene.GetGeometry(Hit.Body).GetElements()[Hit.Element].Kind != ECollisionElement::HeightField)
		{
			return;
		}
		// The normal points to the side from which the body has come.
		btTransform Transform = Rigid.Object.getCenterOfMassTransform();
		Transform.setOrigin(BulletUnits::ToMetres(Hit.ImpactPoint + Hit.ImpactNormal * Rigid.Shape->GetHalfThickness()));
		Rigid.Object.setCenterOfMassTransform(Transform);
		const btVector3 Velocity = Rigid.Object.getLinearVelocity(), Normal = BulletUnits::ToDirection(Hit.ImpactNormal);
		Rigid.Object.setLinearVelocity(Velocity - Normal * FMath::Min(Velocity.dot(Normal), 0.0));
	}

	/** Makes Bullet know everything that a body can touch within a distance. */
	void GatherNeighbours(int32 Body, double Reach)
	{
		FRigidBody& Rigid = Get(Body);
		const FSpatialFilter Filter = MakeFilter(Rigid);
		TArray<FSpatialOverlap> Overlaps;
		const FCollisionShape Sphere = FCollisionShape::MakeSphere(static_cast<float>(Rigid.Shape->GetOuterRadius() + Reach));
		Scene.OverlapMulti(Overlaps, *FCollisionGeometry::Make(Sphere), FTransform(BulletUnits::FromMetres(Rigid.Object.getCenterOfMassPosition())), Filter);

		Rigid.Neighbours.Reset();
		for (const FSpatialOverlap& Overlap : Overlaps)
		{
			Rigid.Neighbours.Add(Overlap.Body);
			if (Bodies.Contains(Overlap.Body))
			{
				EnterWorld(Overlap.Body); // It sleeps on unless Bullet finds that the two touch.
				continue;
			}
			TUniquePtr<FObstacle>& Obstacle = Obstacles.FindOrAdd(Overlap.Body);
			if (!Obstacle)
			{
				Obstacle = MakeUnique<FObstacle>(Scene, Overlap.Body);
				World.addCollisionObject(&Obstacle->Object);
			}
			const FVector Velocity = GetObstacleVelocity ? GetObstacleVelocity(Overlap.Body, Body) : FVector::ZeroVector;
			if (Obstacle->LastNeededStep != NumSteps || !Velocity.IsZero())
			{
				Obstacle->Object.setLinearVelocity(BulletUnits::ToMetres(Velocity));
			}
			Obstacle->LastNeededStep = NumSteps;
		}
	}

	void RemoveDistantObstacles()
	{
		for (auto It = Obstacles.CreateIterator(); It; ++It)
		{
			if (It->Value->LastNeededStep != NumSteps)
			{
				World.removeCollisionObject(&It->Value->Object);
				It.RemoveCurrent();
			}
		}
	}

	/** Places each moving obstacle where it is some time before the end of the frame. */
	void PlaceMovingObstacles(double SecondsLeft)
	{
		for (const auto& [Body, Obstacle] : Obstacles)
		{
			if (const btVector3& Velocity = Obstacle->Object.getLinearVelocity(); !Velocity.isZero())
			{
				btTransform Transform = Obstacle->FinalTransform;
				Transform.setOrigin(Transform.getOrigin() - Velocity * SecondsLeft);
				Obstacle->Object.setWorldTransform(Transform);
				World.updateSingleAabb(&Obstacle->Object);
			}
		}
	}

	/** Prepares the world for a step, and returns into how many sub-steps it must be cut so that no body passes through a surface. */
	int32 PrepareStep(double DeltaSeconds, double GravityZ)
	{
		++NumSteps;
		double NumSubSteps = DeltaSeconds / MaxSubStepSeconds;
		for (int32 Index = 0; Index < InWorld.Num(); ++Index) // The list grows by the sleeping bodies that are near.
		{
			FRigidBody& Rigid = Get(InWorld[Index]);
			Rigid.Object.setGravity(BulletUnits::ToMetres(FVector(0, 0, Rigid.Settings.bGravity ? GravityZ : 0)));
			const double Distance = (Rigid.GetSpeed() + FMath::Abs(GravityZ) * DeltaSeconds) * DeltaSeconds;
			NumSubSteps = FMath::Max(NumSubSteps, Distance / FMath::Max(Rigid.Shape->GetHalfThickness() * MaxSinkShare, 1.0));
			GatherNeighbours(InWorld[Index], Distance + NeighbourMargin);
		}
		RemoveDistantObstacles();
		return static_cast<int32>(FMath::Clamp(std::ceil(NumSubSteps - UE_KINDA_SMALL_NUMBER), 1.0, double(MaxSubSteps)));
	}
};

FRigidBodySimulation::FRigidBodySimulation(FSpatialScene& Scene, TFunction<FVector(int32 Obstacle, int32 Body)> GetObstacleVelocity)
	: Impl(MakeUnique<FImpl>(Scene, MoveTemp(GetObstacleVelocity)))
{
	Scene.SetChangeListener([this](int32 Body, bool bRemoved) { Impl->OnSceneChanged(Body, bRemoved); });
}

FRigidBodySimulation::~FRigidBodySimulation() { Impl->Scene.SetChangeListener(nullptr); }

void FRigidBodySimulation::Simulate(int32 Body, const FRigidBodySettings& Settings)
{
	if (!IsSimulated(Body))
	{
		const FTransform Transform = Impl->Scene.GetTransform(Body);
		TUniquePtr<FRigidBody> Rigid = MakeUnique<FRigidBody>();
		Rigid->Info = Impl->Scene.GetInfo(Body);
		Rigid->Shape = MakeUnique<FBulletShape>(Impl->Scene.GetSharedGeometry(Body), Transform.GetScale3D());
		if (Rigid->Shape->GetVolume() <= 0)
		{
			return;
		}
		Rigid->Object.setCenterOfMassTransform(Rigid->Shape->ToCenterOfMass(Transform));
		Impl->RemoveObstacle(Body);
		Impl->Bodies.Add(Body, MoveTemp(Rigid));
	}
	Impl->Get(Body).Settings = Settings;
	Impl->Get(Body).ApplySettings();
	Impl->Wake(Body);
}

void FRigidBodySimulation::StopSimulating(int32 Body) { Impl->RemoveBody(Body); }
bool FRigidBodySimulation::IsSimulated(int32 Body) const { return Impl->Bodies.Contains(Body); }
double FRigidBodySimulation::GetMass(int32 Body) const { return Impl->Get(Body).Object.getMass(); }
FVector FRigidBodySimulation::GetLinearVelocity(int32 Body) const { return BulletUnits::FromMetres(Impl->Get(Body).Object.getLinearVelocity()); }
FVector FRigidBodySimulation::GetAngularVelocity(int32 Body) const { return BulletUnits::FromDirection(Impl->Get(Body).Object.getAngularVelocity()); }
bool FRigidBodySimulation::IsAwake(int32 Body) const { return Impl->Get(Body).Object.isActive(); }
void FRigidBodySimulation::Wake(int32 Body) { Impl->Wake(Body); }

void FRigidBodySimulation::SetLinearVelocity(int32 Body, const FVector& Velocity)
{
	if (!Velocity.ContainsNaN())
	{
		Impl->Get(Body).Object.setLinearVelocity(BulletUnits::ToMetres(Velocity));
		Impl->Wake(Body);
	}
}

void FRigidBodySimulation::SetAngularVelocity(int32 Body, const FVector& Velocity)
{
	if (!Velocity.ContainsNaN())
	{
		Impl->Get(Body).Object.setAngularVelocity(BulletUnits::ToDirection(Velocity));
		Impl->Wake(Body);
	}
}

void FRigidBodySimulation::Sleep(int32 Body)
{
	btRigidBody& Object = Impl->Get(Body).Object;
	if (Object.isInWorld())
	{
		Impl->GatherNeighbours(Body, NeighbourMargin);
		Object.setLinearVelocity(btVector3(0, 0, 0));
		Object.setAngularVelocity(btVector3(0, 0, 0));
		Object.setActivationState(ISLAND_SLEEPING);
	}
}

FVector FRigidBodySimulation::GetCenterOfMass(int32 Body) const { return BulletUnits::FromMetres(Impl->Get(Body).Object.getCenterOfMassPosition()); }

FVector FRigidBodySimulation::GetVelocityAt(int32 Body, const FVector& Point) const
{
	const btRigidBody& Object = Impl->Get(Body).Object;
	return BulletUnits::FromMetres(Object.getVelocityInLocalPoint(BulletUnits::ToMetres(Point) - Object.getCenterOfMassPosition()));
}

void FRigidBodySimulation::AddImpulseAt(int32 Body, const FVector& Impulse, const FVector& Point)
{
	if (!Impulse.ContainsNaN() && !Point.ContainsNaN())
	{
		btRigidBody& Object = Impl->Get(Body).Object;
		Object.applyImpulse(BulletUnits::ToMetres(Impulse), BulletUnits::ToMetres(Point) - Object.getCenterOfMassPosition());
		Impl->Wake(Body);
	}
}

double FRigidBodySimulation::GetEffectiveMassAt(int32 Body, const FVector& Point, const FVector& Direction) const
{
	return 1.0 / Impl->Get(Body).Object.computeImpulseDenominator(BulletUnits::ToMetres(Point), BulletUnits::ToDirection(Direction));
}

TArray<int32> FRigidBodySimulation::Step(double DeltaSeconds, double GravityZ, double SecondsLeft)
{
	TArray<int32> Moved;
	if (Impl->InWorld.IsEmpty() || DeltaSeconds <= 0)
	{
		return Moved;
	}

	const int32 NumSubSteps = Impl->PrepareStep(DeltaSeconds, GravityZ);
	for (int32 SubStep = 0; SubStep < NumSubSteps; ++SubStep)
	{
		Impl->PlaceMovingObstacles(SecondsLeft + DeltaSeconds * (NumSubSteps - SubStep) / NumSubSteps);
		Impl->World.stepSimulation(DeltaSeconds / NumSubSteps, 0);
	}
	Impl->PlaceMovingObstacles(SecondsLeft);

	for (const int32 Body : TArray<int32>(Impl->InWorld))
	{
		Impl->KeepAboveLandscape(Body);
		const FTransform Transform = Impl->Get(Body).GetTransform();
		if (!Transform.Equals(Impl->Scene.GetTransform(Body), UE_SMALL_NUMBER))
		{
			Impl->Scene.MoveBody(Body, Transform);
			Moved.Add(Body);
		}
		if (!IsAwake(Body))
		{
			Impl->PutToSleep(Body);
		}
	}
	return Moved;
}
