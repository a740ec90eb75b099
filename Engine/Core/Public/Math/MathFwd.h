/*
 * Lets headers name the mathematical types without including their definitions. The aliases fix
 * the element type of each template, so users of FVector or FIntPoint all mean the same
 * instantiation. Pointers, references and function declarations work with these names alone;
 * creating an object or touching a member needs the header that defines the type. FBox2D and
 * FBox2d name the same type and cannot tell two overloads apart.
 */
#pragma once

#include "CoreTypes.h"

class FArchive;
class FString;
class UPackageMap;

/** Declares the mathematical types in single and double precision. Names without a suffix are the double ones. */
namespace UE::Math
{
	template<typename T> struct TVector;
	template<typename T> struct TVector2;
	template<typename T> struct TVector4;
	template<typename T> struct TQuat;
	template<typename T> struct TRotator;
	template<typename T> struct TMatrix;
	template<typename T> struct TTransform;
	template<typename T> struct TPlane;
	template<typename T> struct TSphere;
	template<typename T> struct TBox;
	template<typename T> struct TBox2;
	/* The default for TExtent may be given only once, so the definition of the template must not
	   repeat it. */
	template<typename T, typename TExtent = T> struct TBoxSphereBounds;
	template<typename IntType> struct TIntVector2;
	template<typename IntType> struct TIntVector3;
	template<typename IntType> struct TIntPoint;
}

using FVector = UE::Math::TVector<double>;
using FVector3f = UE::Math::TVector<float>;
using FVector2D = UE::Math::TVector2<double>;
using FVector2f = UE::Math::TVector2<float>;
using FVector4 = UE::Math::TVector4<double>;
using FQuat = UE::Math::TQuat<double>;
using FQuat4f = UE::Math::TQuat<float>;
using FRotator = UE::Math::TRotator<double>;
using FRotator3f = UE::Math::TRotator<float>;
using FMatrix = UE::Math::TMatrix<double>;
using FMatrix44f = UE::Math::TMatrix<float>;
using FTransform = UE::Math::TTransform<double>;
using FTransform3f = UE::Math::TTransform<float>;
using FPlane = UE::Math::TPlane<double>;
using FSphere = UE::Math::TSphere<double>;
using FBox = UE::Math::TBox<double>;
using FBox2D = UE::Math::TBox2<double>;
using FBox2d = UE::Math::TBox2<double>;
using FBoxSphereBounds = UE::Math::TBoxSphereBounds<double, double>;
using FIntVector2 = UE::Math::TIntVector2<int32>;
using FIntVector = UE::Math::TIntVector3<int32>;
using FIntPoint = UE::Math::TIntPoint<int32>;

/* These are not templates, so a declaration is enough and no alias is needed. */
struct FColor;
struct FLinearColor;
struct FRandomStream;
struct FRotationMatrix;
