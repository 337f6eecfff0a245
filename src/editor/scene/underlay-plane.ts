import { MathUtils, Mesh, MeshBasicMaterial, PlaneGeometry, type Scene, SRGBColorSpace, Texture } from "three";
import type { Underlay } from "../../core/model/types.ts";

/** The project's reference photo, lying on the bed under the model. */
export function createUnderlayPlane(scene: Scene, redraw: () => void) {
  const material = new MeshBasicMaterial({
    transparent: true,
    depthWrite: false,
    polygonOffset: true,
    polygonOffsetFactor: 1,
  });
  const plane = new Mesh(new PlaneGeometry(), material);
  plane.rotation.order = "YXZ";
  plane.rotation.x = -Math.PI / 2;
  plane.position.y = -0.04;
  plane.renderOrder = -1;
  plane.visible = false;
  scene.add(plane);

  let image: string | undefined;
  let wanted = false;
  const show = () => {
    plane.visible = wanted && material.map !== null;
    redraw();
  };

  function load(source: string | undefined): void {
    image = source;
    material.map?.dispose();
    material.map = null;
    if (!source) return;
    const photo = new Image();
    photo.onload = () => {
      // Another photo may have been asked for meanwhile.
      if (image !== source) return;
      const texture = new Texture(photo);
      texture.colorSpace = SRGBColorSpace;
      texture.needsUpdate = true;
      material.map = texture;
      material.needsUpdate = true;
      show();
    };
    photo.src = source;
  }

  return function setUnderlay(underlay: Underlay | null | undefined): void {
    if (underlay?.image !== image) load(underlay?.image);
    wanted = underlay?.visible === true;
    if (underlay) {
      plane.scale.set(underlay.width, underlay.depth, 1);
      plane.position.x = underlay.x;
      plane.position.z = underlay.z;
      plane.rotation.y = MathUtils.degToRad(underlay.angle);
      material.opacity = 1 - underlay.opacity / 100;
    }
    show();
  };
}
