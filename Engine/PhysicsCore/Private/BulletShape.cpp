/*
 * Turns a scaled collision geometry into one Bullet compound shape. The constructor makes a child
 * for each element and sums up volumes and centres. It then attaches the children relative to the
 * common centre of mass, which Bullet takes as a body's origin. ToCenterOfMass and
 * FromCenterOfMass carry transforms across that offset. Sizes stay in centimetres until they are
 * handed to Bullet in metres.
 */
#include "BulletShape.h"

#include "Containers/ArrayView.h"
#include "ConvexCore.h"

namespace
{
	/** The gap that Bullet keeps around hulls and triangles, in metres. */
	constexpr double BulletMargin = 0.002;

	/** Gives Bullet the triangles of a height field that lie under a box, without copying the field. */
	class FBulletHeightField final : public btConcaveShape
	{
	public:
		// The field is held by reference and must outlive this shape.
		FBulletHeightField(const FHeightField& InField, const FTransform& InFieldToShape)
			: Field(InField)
			, FieldToShape(InFieldToShape)
		{
			m_shapeType = FAST_CONCAVE_MESH_PROXYTYPE; // Bullet takes CUSTOM_CONCAVE_SHAPE_TYPE for a distance field.
			setMargin(BulletMargin);
		}

		virtual void processAllTriangles(btTriangleCallback* Callback, const btVector3& Min, const btVector3& Max) const override
		{
			// Bullet asks in metres in the shape's space. The inverse transform leads to the
			// field's own grid, where a cell is one unit wide.
			const FBox Box = FBox(BulletUnits::FromMetres(Min), BulletUnits::FromMetres(Max)).InverseTransformBy(FieldToShape);
			// N points span N - 1 cells, so the last index is N - 2: with 5 points, 7.3 becomes 3
			// and -2 becomes 0. A box beside the field therefore still gets the cells at its edge.
			const auto CellOf = [](double Place, int32 NumPoints) { return static_cast<int32>(FMath::Clamp(std::floor(Place), 0.0, NumPoints - 2.0)); };
			for (int32 Y = CellOf(Box.Min.Y, Field.GetNumY()); Y <= CellOf(Box.Max.Y, Field.GetNumY()); ++Y)
			{
				for (int32 X = CellOf(Box.Min.X, Field.GetNumX()); X <= CellOf(Box.Max.X, Field.GetNumX()); ++X)
				{
					FVector Triangles[2][3];
					Field.GetTriangles(X, Y, Triangles);
					for (int32 Half = 0; Half < 2; ++Half)
					{
						btVector3 Corners[3];
						for (int32 Corner = 0; Corner < 3; ++Corner)
						{
							Corners[Corner] = BulletUnits::ToMetres(FieldToShape.TransformPosition(Triangles[Half][Corner]));
						}
						// Row and number together identify a triangle: the second half of cell X =
						// 3 gets number 7.
						Callback->processTriangle(Corners, Y, 2 * X + Half);
					}
				}
			}
		}

		virtual void getAabb(const btTransform& Transform, btVector3& OutMin, btVector3& OutMax) const override
		{
			const FBox Bounds = Field.GetBounds().TransformBy(FieldToShape);
			btTransformAabb(BulletUnits::ToMetres(Bounds.Min), BulletUnits::ToMetres(Bounds.Max), getMargin(), Transform, OutMin, OutMax);
		}

		// The scale is part of FieldToShape, and a landscape never moves.
		virtual void setLocalScaling(const btVector3&) override {}
		virtual const btVector3& getLocalScaling() const override { return UnitScale; }
		virtual void calculateLocalInertia(btScalar, btVector3& OutInertia) const override { OutInertia.setZero(); }
		virtual const char* getName() const override { return "HeightField"; }

	private:
		const FHeightField& Field;
		const FTransform FieldToShape;
		const btVector3 UnitScale{ 1, 1, 1 };
	};
}

FBulletShape::FBulletShape(TSharedPtr<const FCollisionGeometry> InGeometry, const FVector& InScale)
	: Geometry(MoveTemp(InGeometry))
	, Scale(InScale)
{
	for (const FCollisionElement& Element : Geometry->GetElements())
	{
		const FChild& Child = Children.emplace_back(MakeChild(Element));
		Volume += Child.Volume;
		// Weights each centre by volume: 100 at X = 0 and 300 at X = 40 give 30 after the division
		// below.
		CenterOfMass += Child.Center * Child.Volume;
	}
	if (Volume > 0)
	{
		CenterOfMass /= Volume;
		// These bounds are scaled first and then shifted, so they are measured from the centre of
		// mass. The radius below reaches the farthest corner: X from -10 to 30 counts as 30.
		const FBox Bounds = Geometry->GetBounds(FTransform(FQuat::Identity, -CenterOfMass, Scale));
		OuterRadius = Bounds.Max.ComponentMax(-Bounds.Min).Size();
		HalfThickness = Bounds.GetExtent().GetMin();
	}
	// This needs a second loop, because the offset is known only after all children are summed.
	// Compound keeps plain pointers to shapes that Children owns.
	for (const FChild& Child : Children)
	{
		Compound.addChildShape(BulletUnits::ToTransform(Child.Rotation, Child.Center - CenterOfMass), Child.Shape.get());
	}
}

FBulletShape::FChild FBulletShape::MakeChild(const FCollisionElement& Element) const
{
	using namespace BulletUnits;
	const FTransform Scaling(FQuat::Identity, FVector::ZeroVector, Scale);
	if (Element.Kind == ECollisionElement::Plane)
	{
		return { std::make_unique<btStaticPlaneShape>(btVector3(0, 0, 1), 0), Element.Rotation, Element.Center * Scale };
	}
	if (Element.Kind == ECollisionElement::HeightField)
	{
		// Rotation and centre are already in the field's transform, so the child keeps its
		// defaults for both. Its volume stays 0 and does not shift the centre of mass.
		return { std::make_unique<FBulletHeightField>(*Element.HeightField, FTransform(Element.Rotation, Element.Center, Element.Size) * Scaling) };
	}

	// The core is scaled by the same rules as for traces, so bodies come to rest on the surfaces that traces find.
	const FConvexCore Core(Element, Scaling, FVector::ZeroVector);
	const double SphereVolume = 4.0 / 3.0 * UE_DOUBLE_PI * Core.Radius * Core.Radius * Core.Radius;
	switch (Core.Kind)
	{
	case FConvexCore::Point: return { std::make_unique<btSphereShape>(Core.Radius * MetresPerUnit), FQuat::Identity, Core.Center, SphereVolume };
	case FConvexCore::Segment:
		// Bullet's capsule height runs between the centres of the caps, hence twice the half
		// length. The volume adds a cylinder of that height to the sphere that both caps form.
		return { std::make_unique<btCapsuleShapeZ>(Core.Radius * MetresPerUnit, 2 * Core.Extent.Z * MetresPerUnit),
			FQuat::FindBetweenNormals(FVector::UpVector, Core.Axes[2]), Core.Center,
			SphereVolume + UE_DOUBLE_PI * Core.Radius * Core.Radius * 2 * Core.Extent.Z };
	case FConvexCore::Box:
		return { std::make_unique<btBoxShape>(ToMetres(Core.Extent)), FRotationMatrix::MakeFromXY(Core.Axes[0], Core.Axes[1]).ToQuat(), Core.Center,
			8 * Core.Extent.X * Core.Extent.Y * Core.Extent.Z };
	default: return MakeHull(Core);
	}
}

FBulletShape::FChild FBulletShape::MakeHull(const FConvexCore& Core)
{
	// The volume only decides the mass, so an estimate from the bounds will do.
	constexpr double FilledShareOfBounds = 0.6;
	const FBox Bounds = Core.GetBounds();
	auto Hull = std::make_unique<btConvexHullShape>();
	for (const FVector& Vertex : MakeArrayView(Core.Vertices, Core.NumVertices))
	{
		const FVector Point = Core.Center + Core.Axes[0] * Vertex.X + Core.Axes[1] * Vertex.Y + Core.Axes[2] * Vertex.Z;
		// With false, Bullet does not recompute its bounds for every point. The call to
		// recalcLocalAabb does it once, after setMargin, because the bounds include the margin.
		Hull->addPoint(BulletUnits::ToMetres(Point - Bounds.GetCenter()), false);
	}
	Hull->setMargin(BulletMargin);
	Hull->recalcLocalAabb();
	return { std::move(Hull), FQuat::Identity, Bounds.GetCenter(), Bounds.GetVolume() * FilledShareOfBounds };
}

// CenterOfMass already contains the scale, so it is only rotated. With an offset of (10, 0, 0), a
// body at (100, 0, 0) turned 90 degrees about Z has its centre at (100, 10, 0).
btTransform FBulletShape::ToCenterOfMass(const FTransform& BodyTransform) const
{
	return BulletUnits::ToTransform(BodyTransform.GetRotation(), BodyTransform.GetLocation() + BodyTransform.GetRotation().RotateVector(CenterOfMass));
}

FTransform FBulletShape::FromCenterOfMass(const btTransform& Transform) const
{
	const btQuaternion Turn = Transform.getRotation();
	const FQuat Rotation = FQuat(Turn.x(), Turn.y(), Turn.z(), Turn.w()).GetNormalized();
	// Undoes ToCenterOfMass with the new rotation. Bullet's transform carries no scale, so the
	// stored one is put back.
	return FTransform(Rotation, BulletUnits::FromMetres(Transform.getOrigin()) - Rotation.RotateVector(CenterOfMass), Scale);
}
