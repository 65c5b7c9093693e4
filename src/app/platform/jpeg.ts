/** The picture as an upright JPEG; with `maxSide`, neither side is longer. Fails for what is no picture. */
export async function toJpeg(picture: Blob, quality: number, maxSide = Infinity): Promise<Blob> {
  const image = await createImageBitmap(picture);
  try {
    const scale = Math.min(1, maxSide / Math.max(image.width, image.height));
    const canvas = document.createElement('canvas');
    canvas.width = Math.max(1, Math.round(image.width * scale));
    canvas.height = Math.max(1, Math.round(image.height * scale));
    const context = canvas.getContext('2d', { alpha: false });
    if (!context) throw new Error('No memory for the picture');
    context.fillStyle = 'white';
    context.fillRect(0, 0, canvas.width, canvas.height);
    context.imageSmoothingQuality = 'high';
    context.drawImage(image, 0, 0, canvas.width, canvas.height);
    return await new Promise((resolve, reject) =>
      canvas.toBlob(
        (jpeg) => (jpeg ? resolve(jpeg) : reject(new Error('The picture is too large'))),
        'image/jpeg',
        quality / 100,
      ),
    );
  } finally {
    image.close();
  }
}
